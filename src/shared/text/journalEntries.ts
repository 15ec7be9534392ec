import type { JournalContents, JournalEntry, JournalPart, JournalPlace } from '../../types/journal';

/** The lines of a text that ends with or without a line end. */
export const linesOf = (text: string): string[] => (text === '' ? [] : text.replace(/\n$/, '').split('\n'));

async function unzip(bytes: Uint8Array): Promise<string> {
  const plain = new Blob([bytes as Uint8Array<ArrayBuffer>])
    .stream()
    .pipeThrough(new DecompressionStream('gzip'));
  return new Response(plain).text();
}

/** Earlier versions have noted some failures whole, or by a number. The window shows texts. */
function readEntry(line: string): Partial<JournalEntry> {
  const entry = JSON.parse(line) as Record<string, unknown>;
  for (const name in entry) {
    const value = entry[name];
    if (typeof value !== 'string') entry[name] = value === null ? undefined : JSON.stringify(value);
  }
  return entry;
}

/** Turns the lines into entries; `first` is the number of the first one. Blank lines count and are left out. */
function toEntries(lines: readonly string[], first: number): JournalEntry[] {
  return lines.flatMap((line, index) =>
    line.trim() === '' ? [] : { ...(readEntry(line) as JournalEntry), id: String(first + index) },
  );
}

/**
 * Puts a journal together from its parts. Each step gives everything read so far, oldest first: at once the newest
 * entries, in the end all of them.
 */
export async function* journalEntries(
  { filepath, lineCount, newest }: Required<JournalContents>['data'],
  readPart: (place: JournalPlace) => Promise<JournalPart>,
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
