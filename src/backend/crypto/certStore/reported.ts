import { SECTION } from '../../../constants/sections';
import type { ErrorMsg } from '../../../types/errors';
import { asErrorMsg } from '../../failure';

/** What the user reads when an operation on the certificate stores fails. */
type Operation = Required<Pick<ErrorMsg, 'title' | 'operation'>>;

/** Runs an operation; what it throws becomes a record of the section "Сертификаты". */
export function reported<T>(functionName: string, operation: Operation, work: () => T): T {
  try {
    return work();
  } catch (error) {
    throw recordOf(error, functionName, operation);
  }
}

/** The same for one that reads or writes a file of the user's, which may lie on a silent network drive. */
export async function reportedLater<T>(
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
