import {
  closeSync,
  existsSync,
  fstatSync,
  mkdirSync,
  openSync,
  readdirSync,
  readFileSync,
  readSync,
  writeSync,
} from 'node:fs';
import { basename, dirname, extname, join } from 'node:path';
import { linesOf } from '../../shared/text/journalEntries';
import type { ErrorMsg } from '../../types/errors';
import type { JournalSettings } from '../../types/journal';
import { LINE_END } from './blocksOf';

/** Size limit of a file in bytes, if no settings are stored. */
const DEFAULT_LIMIT = 64_000;

/**
 * Appends to a journal that several processes write at once. When a file is full, the next one is created: "quorvex_zode.log",
 * "quorvex_zode.1.log" and so on. Files are never renamed, and each line is written in one call, so that no line is lost or
 * split.
 */
export class JournalWriter {
  private settings: Partial<JournalSettings> = {};
  /** Number of the newest known file. Other processes may have created newer ones. */
  private newest?: number;

  constructor(
    private readonly file: string,
    /** Called before each line, because any process may have changed the settings. */
    public findSettings: () => Partial<JournalSettings> | undefined = () => undefined,
  ) {}

  info(record: ErrorMsg): void {
    this.write('INFO', record);
  }

  error(record: ErrorMsg): void {
    this.write('ERROR', record);
  }

  /** Never throws, because a journal that cannot be written must not hide the failure that is being logged. */
  private write(level: 'INFO' | 'ERROR', record: ErrorMsg): void {
    try {
      this.settings = this.findSettings() ?? this.settings;
    } catch {
      // Keep using the last known settings.
    }
    if (level === 'INFO' && this.settings.level === 'error') return;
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
    const limit = Number(this.settings.maxsize) * 1024 || DEFAULT_LIMIT;
    this.makeFolder();
    this.newest ??= startOf(this.file);
    for (let refusals = 0; ;) {
      while (existsSync(nameOf(this.file, this.newest + 1))) this.newest++;
      try {
        if (appendWhole(nameOf(this.file, this.newest), line, limit)) return;
      } catch (error) {
        // The file may belong to the administrator, if the program was once started as such. Continue with a new file.
        if (!isRefusal(error) || ++refusals > 1) throw error;
      }
      makeFile(nameOf(this.file, this.newest + 1));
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

/**
 * Returns the number of the file to append to. If the newest file contains a damaged line, creates the next file, because the
 * window shows no entries after the damage.
 */
function startOf(file: string): number {
  const newest = newestOf(file);
  if (isWhole(nameOf(file, newest))) return newest;
  makeFile(nameOf(file, newest + 1));
  return newest + 1;
}

function isWhole(path: string): boolean {
  let text: string;
  try {
    text = readFileSync(path, 'utf8');
  } catch {
    // The file is missing or cannot be read. `append` handles both.
    return true;
  }
  try {
    // Ignore an incomplete last line: another process may be writing it.
    const lines = linesOf(text.slice(0, text.lastIndexOf('\n') + 1));
    for (const line of lines) if (line.trim() !== '') JSON.parse(line);
    return true;
  } catch {
    return false;
  }
}

const codeOf = (error: unknown): string => (error as NodeJS.ErrnoException).code ?? '';
const isRefusal = (error: unknown): boolean => ['EACCES', 'EPERM', 'EBUSY', 'EISDIR'].includes(codeOf(error));

/** Creates an empty file, unless another process has just created it. */
function makeFile(path: string): void {
  try {
    closeSync(openSync(path, 'ax', 0o600));
  } catch (error) {
    if (codeOf(error) !== 'EEXIST') throw error;
  }
}

/** Appends a line. Returns false if the file has no room for it, or if the disk is full and only a part of it was written. */
function appendWhole(path: string, line: Uint8Array, limit: number): boolean {
  const file = openSync(path, 'a+', 0o600);
  try {
    return hasRoom(file, line.length, limit) && writeSync(file, line) === line.length;
  } finally {
    closeSync(file);
  }
}

/**
 * Returns false if the file is full. Also returns false if it ends with an incomplete line, because its writer was killed or the
 * disk was full: the new line would continue that one.
 */
function hasRoom(file: number, bytes: number, limit: number): boolean {
  const { size } = fstatSync(file);
  if (size === 0) return true;
  const last = new Uint8Array(1);
  readSync(file, last, 0, 1, size - 1);
  return size + bytes <= limit && last[0] === LINE_END;
}
