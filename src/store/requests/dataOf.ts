import type { ServiceResult } from '../../types/errors';

/** What a worker function has answered. Throws its error records when there are any, as a refused call does. */
export function dataOf<T>({ data, errorMsgs }: ServiceResult<T>): T | undefined {
  if (errorMsgs?.length) throw errorMsgs;
  return data;
}
