import type { ErrorMsg } from '../../../types/errors';
import { asErrorMsg } from '../../failure';

/** What the user reads when an operation on the certificate stores fails. */
type Operation = Required<Pick<ErrorMsg, 'title' | 'operation'>>;

/** Runs an operation; what it throws becomes a record of the section "Сертификаты". */
export function reported<T>(functionName: string, operation: Operation, work: () => T): T {
  try {
    return work();
  } catch (error) {
    throw asErrorMsg(error, functionName, { ...operation, service: 'Сертификаты' });
  }
}
