/*
 * Chooses Russian headings for the successful and failed results of a batch, with file counts
 * unless it counts as one step.
 */
import type { ProcessOperations } from '../../../types/batches';
import type { ProcessingLine } from '../../../store/documents/documentsState';

/**
 * Archiving counts as one step however many files go in: five archived files give "Успешно", not
 * "Успешно (5 из 5)".
 */
const isOneStep = ({ filesArrayLength }: ProcessingLine, { archiving }: ProcessOperations): boolean =>
  filesArrayLength === 1 || Boolean(archiving);

export function resultTableHeadingText(line: ProcessingLine, operations: ProcessOperations): string {
  const { percentsOfDone, filesSuccess, filesArrayLength } = line;
  if (percentsOfDone >= 100) {
    return isOneStep(line, operations) ? 'Успешно' : `Успешно (${filesSuccess} из ${filesArrayLength})`;
  }
  const { sign, encrypt, archiving } = operations;
  // The order matters when operations are combined: signing with archiving shows
  // "Архивирование...".
  if (encrypt) return 'Шифрование...';
  if (archiving) return 'Архивирование...';
  return sign ? 'Подпись...' : 'Обработка...';
}

export const failureHeadingText = (line: ProcessingLine, operations: ProcessOperations): string =>
  isOneStep(line, operations) ? 'Неуспешно' : `Неуспешно (${line.filesError} из ${line.filesArrayLength})`;
