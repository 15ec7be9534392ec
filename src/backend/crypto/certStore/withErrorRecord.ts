import { SECTION } from '../../../constants/sections';
import type { ErrorMsg } from '../../../types/errors';
import { asErrorMsg } from '../../failure';

/** Title and operation of the error record that the user sees if `work` fails. */
type Operation = Required<Pick<ErrorMsg, 'title' | 'operation'>>;

/** Runs `work`. Turns an error into an error record of the section "Сертификаты". */
export function withErrorRecord<T>(functionName: string, operation: Operation, work: () => T): T {
  try {
    return work();
  } catch (error) {
    throw recordOf(error, functionName, operation);
  }
}

/** Like `withErrorRecord`, for asynchronous work. */
export async function withErrorRecordAsync<T>(
  functionName: string,
  operation: Operation,
  work: () => Promise<T>,
): Promise<T> {
  try {
    return await work();
  } catch (error) {
    throw recordOf(error, functionName, operation);
  }
}

const recordOf = (error: unknown, functionName: string, operation: Operation): ErrorMsg =>
  asErrorMsg(error, functionName, { ...operation, service: SECTION.certificates });
