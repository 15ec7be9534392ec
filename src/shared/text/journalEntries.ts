import type { JournalContents, JournalEntry, JournalPart, JournalPartRequest } from '../../types/journal';

/** Splits a text into lines. It may end with or without a line break. */
export const linesOf = (text: string): string[] => (text === '' ? [] : text.replace(/\n$/, '').split('\n'));

async function unzip(bytes: Uint8Array): Promise<string> {
  const plain = new Blob([bytes as Uint8Array<ArrayBuffer>])
    .stream()
    .pipeThrough(new DecompressionStream('gzip'));
  return new Response(plain).text();
}

/** Parses a line of the journal. Earlier versions have stored some values as numbers or objects, but the window needs texts. */
function readEntry(line: string): Partial<JournalEntry> {
  const entry = JSON.parse(line) as Record<string, unknown>;
  for (const name in entry) {
    const value = entry[name];
    if (typeof value !== 'string') entry[name] = value === null ? undefined : JSON.stringify(value);
  }
  return entry;
}

/** Parses lines of the journal. `first` is the number of the first line. Blank lines count, but have no entry. */
function toEntries(lines: readonly string[], first: number): JournalEntry[] {
  return lines.flatMap((line, index) =>
    line.trim() === '' ? [] : { ...(readEntry(line) as JournalEntry), id: String(first + index) },
  );
}

/**
 * Reads a journal part by part, from the end. Each step yields all entries read so far, oldest first, so that the window can show
 * the newest entries at once.
 */
export async function* journalEntries(
  { filepath, lineCount, newest }: Required<JournalContents>['data'],
  readPart: (place: JournalPartRequest) => Promise<JournalPart>,
): AsyncGenerator<{ readonly entries: JournalEntry[]; readonly isWhole: boolean }> {
  let entries: JournalEntry[] = [];
  let first = lineCount;
  for (let part = newest; ; part = await readPart({ filepath, end: part.start })) {
    const lines = linesOf(await unzip(part.bytes));
    first -= lines.length;
    entries = [...toEntries(lines, first), ...entries];
    const isWhole = part.start === 0;
    yield { entries, isWhole };
    if (isWhole) return;
  }
}
