import type { ServiceResult } from '../../types/errors';

/** Returns the data of a result. If there are errors, throws them, so that callers handle them like a rejected request. */
export function unwrapResult<T>({ data, errorMsgs }: ServiceResult<T>): T | undefined {
  if (errorMsgs?.length) throw errorMsgs;
  return data;
}
