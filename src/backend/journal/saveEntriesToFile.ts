import { createWriteStream } from 'node:fs';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { linesOf } from './readJournalFile';

interface JournalExport {
  /** Ids of the entries, which are also their line numbers. */
  readonly entries: readonly (string | number)[];
  readonly originFilepath: string;
  readonly filepath: string;
}

/** Copies the chosen lines in the order of the journal; gives the path of the new file. */
export async function saveEntriesToFile({
  entries,
  originFilepath,
  filepath,
}: JournalExport): Promise<string> {
  const numbers = new Set(entries.map((id) => Number.parseInt(String(id), 10)));
  await pipeline(Readable.from(chosenLines(originFilepath, numbers)), createWriteStream(filepath));
  return filepath;
}

async function* chosenLines(path: string, numbers: ReadonlySet<number>): AsyncGenerator<string> {
  let [number, left] = [0, numbers.size];
  if (left === 0) return;
  for await (const line of linesOf(path)) {
    if (numbers.has(number++)) {
      yield `${line}\n`;
      if (--left === 0) return;
    }
  }
}
