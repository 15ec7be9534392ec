import { closeSync, fstatSync, mkdirSync, openSync, readdirSync, readSync, writeSync } from 'node:fs';
import { basename, dirname, extname, join } from 'node:path';
import type { ErrorMsg } from '../../types/errors';
import type { JournalLevel, JournalSettings } from '../../types/journal';

/** Bytes of one file when no settings are stored. */
const DEFAULT_LIMIT = 64_000;
const LINE_END = 10;

/**
 * Appends to a journal that several processes write at once. When a file is full the next one begins:
 * "quorvex_zode.log", "quorvex_zode.1.log" and so on. A file never changes its name, and each line is written in one
 * call, so none is lost, torn or moved to another number.
 */
export class JournalWriter {
  private limit = DEFAULT_LIMIT;
  private level: JournalLevel = 'info';
  /** Number of the newest file known; others may have gone on since. */
  private newest: number;

  constructor(
    private readonly file: string,
    settings?: Partial<JournalSettings>,
  ) {
    this.change(settings);
    this.makeFolder();
    this.newest = newestOf(file);
  }

  change({ maxsize, level }: Partial<JournalSettings> = {}): void {
    const bytes = Number(maxsize) * 1024;
    this.limit = bytes > 0 ? bytes : DEFAULT_LIMIT;
    this.level = level || 'info';
  }

  info(record: ErrorMsg): void {
    if (this.level === 'info') this.write('INFO', record);
  }

  error(record: ErrorMsg): void {
    this.write('ERROR', record);
  }

  /** Never throws: what is being reported matters more than the report. */
  private write(level: string, record: ErrorMsg): void {
    const { timestamp, service, operation, title, text, certificate } = record;
    const entry = { timestamp, level, service, operation, title, text, certificate };
    try {
      this.append(Buffer.from(`${JSON.stringify(entry)}\n`));
    } catch (error) {
      console.error('The journal cannot be written', error, entry);
    }
  }

  private makeFolder(): void {
    mkdirSync(dirname(this.file), { recursive: true, mode: 0o700 });
  }

  private append(line: Uint8Array): void {
    for (;;) {
      const next = openFile(nameOf(this.file, this.newest + 1), 'r');
      if (next !== undefined) {
        closeSync(next);
        this.newest++;
        continue;
      }
      const current = openFile(nameOf(this.file, this.newest), 'a+');
      if (current === undefined) {
        this.makeFolder();
        continue;
      }
      try {
        if (hasRoom(current, line.length, this.limit)) {
          writeSync(current, line);
          return;
        }
      } finally {
        closeSync(current);
      }
      // Another process may make it at the same moment: then that one serves both.
      const made = openFile(nameOf(this.file, this.newest + 1), 'ax');
      if (made !== undefined) closeSync(made);
    }
  }
}

const nameOf = (file: string, number: number): string =>
  number === 0 ? file : join(dirname(file), `${basename(file, extname(file))}.${number}${extname(file)}`);

function newestOf(file: string): number {
  const [start, end] = [`${basename(file, extname(file))}.`, extname(file)];
  const numbers = readdirSync(dirname(file))
    .filter((name) => name.startsWith(start) && name.endsWith(end))
    .map((name) => Number(name.slice(start.length, -end.length)));
  return Math.max(0, ...numbers.filter(Number.isSafeInteger));
}

/** Nothing when the file is not there, or is there although it should be made. */
function openFile(path: string, flags: string): number | undefined {
  try {
    return openSync(path, flags, 0o600);
  } catch (error) {
    const { code } = error as NodeJS.ErrnoException;
    if (code === 'ENOENT' || code === 'EEXIST') return undefined;
    throw error;
  }
}

/** A file that ends within a line (its writer was killed, the disk was full) takes no more. */
function hasRoom(file: number, bytes: number, limit: number): boolean {
  const { size } = fstatSync(file);
  if (size === 0) return true;
  const last = new Uint8Array(1);
  readSync(file, last, 0, 1, size - 1);
  return size + bytes <= limit && last[0] === LINE_END;
}
