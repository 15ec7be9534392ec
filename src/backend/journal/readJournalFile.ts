import { createReadStream } from 'node:fs';
import { createInterface } from 'node:readline';
import type { JournalContents, JournalEntry } from '../../types/journal';
import { asErrorMsg } from '../failure';
import { getLastJournalFilename } from './lastJournalFile';

const READING = { service: 'Кворвекс ГОСТ', operation: 'Чтение журнала' };

/** The entries of a journal file, by default of the current one; damage ends the list and is told beside it. */
export async function readJournalFile(filepath?: string): Promise<JournalContents> {
  const path =
    filepath ||
    (await getLastJournalFilename().catch((error: unknown) => {
      throw asErrorMsg(error, 'readJournalFile', { ...READING, title: 'Не удалось прочитать журнал' });
    }));
  const journalFile: JournalEntry[] = [];
  const data = { journalFile, filepath: path };
  try {
    let number = 0;
    for await (const line of linesOf(path)) {
      if (line.trim() !== '') journalFile.push({ ...parseEntry(line), id: String(number) });
      number++;
    }
    return { data };
  } catch (error) {
    return {
      data,
      errorMsg: asErrorMsg(error, 'readJournalFile', { ...READING, title: 'Ошибка чтения журнала' }),
    };
  }
}

/** Both "\n" and "\r\n" end a line. */
export const linesOf = (path: string): AsyncIterable<string> =>
  createInterface({ input: createReadStream(path, 'utf8'), crlfDelay: Infinity });

function parseEntry(line: string): JournalEntry {
  const entry: unknown = JSON.parse(line);
  if (typeof entry !== 'object' || entry === null) throw new Error(`no entry: ${line}`);
  return entry as JournalEntry;
}
