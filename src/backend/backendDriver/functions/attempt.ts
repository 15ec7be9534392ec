import type { ErrorMsg, ServiceResult } from '../../../types/errors';
import { failure, isErrorMsg, messageOf } from '../../failure';
import { logger } from '../../journal';

/** The section and the operation in which something happens, as the journal names them. */
export type Place = Required<Pick<ErrorMsg, 'service' | 'operation'>>;

/** Writes failures into the journal and gives them as they stand there. */
export function journalErrors(errorMsgs: readonly ErrorMsg[], place: Place): ErrorMsg[] {
  const records = errorMsgs.map((record) => ({ ...record, ...place }));
  for (const record of records) logger.error(record);
  return records;
}

/** What the user reads when an operation fails without a record of its own; `text` begins the record's text. */
type Attempt = Place & Pick<ErrorMsg, 'title' | 'text'>;

/**
 * Runs an operation; its failure stands in the journal and in the result. Work that does not wait is done when this
 * returns, before the next call can begin.
 */
export async function attempt<T>(
  { title, text = '', ...place }: Attempt,
  work: () => T | Promise<T>,
): Promise<ServiceResult<T>> {
  try {
    return { data: await work() };
  } catch (error) {
    const record = isErrorMsg(error) ? error : failure({ title, text: text + messageOf(error) });
    return { errorMsgs: journalErrors([record], place) };
  }
}
