import { createReadStream } from 'node:fs';
import { linesOf } from '../../shared/text/journalEntries';
import { replaceFile } from '../files';
import { blocksOf } from './blocksOf';

interface ChosenEntries {
  /** Ids of the entries, which are their line numbers, counted from 0. */
  readonly entries: readonly (string | number)[];
  readonly originFilepath: string;
  readonly filepath: string;
}

/** The exported file is an ordinary document of the user, so it gets the default permissions of the system. */
const USUAL_MODE = 0o666;

export const JOURNAL_HAS_CHANGED = 'Файл журнала изменился, откройте его заново';

/** Copies the chosen lines to `filepath`, in the order of the journal, and returns this path. */
export async function saveEntriesToFile({
  entries,
  originFilepath,
  filepath,
}: ChosenEntries): Promise<string> {
  const numbers = new Set(entries.map((id) => Number.parseInt(String(id), 10)));
  await replaceFile(filepath, chosenLines(originFilepath, numbers), USUAL_MODE);
  return filepath;
}

export const copyJournal = (originFilepath: string, filepath: string): Promise<void> =>
  replaceFile(filepath, createReadStream(originFilepath), USUAL_MODE);

async function* chosenLines(path: string, numbers: ReadonlySet<number>): AsyncGenerator<string> {
  let [number, left] = [0, numbers.size];
  if (left === 0) return;
  for await (const block of blocksOf(path)) {
    const chosen = linesOf(block.toString()).filter(() => numbers.has(number++));
    yield chosen.map((line) => `${line.replace(/\r$/, '')}\n`).join('');
    left -= chosen.length;
    if (left === 0) return;
  }
  throw new Error(JOURNAL_HAS_CHANGED);
}
