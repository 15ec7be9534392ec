import { readFileSync, readdirSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { UNFINISHED } from './files';

interface Entry<T> {
  readonly mark: string;
  /** Undefined for a damaged file, and for one that does not belong in the folder. */
  readonly value: T | undefined;
  readonly isDamaged?: boolean;
}

const SECOND_NS = 1_000_000_000n;

/**
 * Resolution of modification times: some milliseconds, on older disks up to two seconds. A second change within one
 * step leaves the time as it was, so the cache is not relied on until the time is older than one step.
 */
const stepOf = (mtimeNs: bigint): bigint => (mtimeNs % SECOND_NS === 0n ? 2n * SECOND_NS : SECOND_NS / 20n);

/**
 * Caches the parsed files of a folder until any process changes it. While it is unchanged, `entries` costs one `stat`
 * call.
 */
export class WatchedFolder<T> {
  private files = new Map<string, Entry<T>>();
  private values: ReadonlyMap<string, T> = new Map();
  private mtimeNs: bigint | undefined;
  /** The folder's modification time, and when it was first seen (`performance.now()`). Needed if the clock was set back. */
  private seen: { readonly mtimeNs: bigint; readonly at: number } | undefined;
  /** Names of files that could not be opened. The next call tries again, since a disk may fail for a moment. */
  private unread: ReadonlySet<string> = new Set();

  constructor(
    readonly path: string,
    /** Parses a file. Throws if it is damaged; returns undefined if it does not belong in the folder. */
    private readonly read: (name: string, content: Uint8Array) => T | undefined,
    private readonly report: (path: string, error: unknown) => void,
  ) {}

  entries(): ReadonlyMap<string, T> {
    const { mtimeNs } = statSync(this.path, { bigint: true });
    if (mtimeNs === this.mtimeNs && !this.isMoreReadable()) return this.values;
    const ageNs = this.ageOf(mtimeNs);
    const files = new Map<string, Entry<T>>();
    const unread = new Set<string>();
    for (const name of readdirSync(this.path)) {
      const entry = name.startsWith(UNFINISHED) ? undefined : this.entry(name, unread);
      if (entry) files.set(name, entry);
    }
    this.unread = unread;
    const changed =
      files.size !== this.files.size || [...files].some(([name, e]) => this.files.get(name) !== e);
    if (changed) {
      this.files = files;
      this.values = new Map([...files].flatMap(([name, { value }]) => (value ? [[name, value]] : [])));
    }
    this.mtimeNs = ageNs > stepOf(mtimeNs) ? mtimeNs : undefined;
    return this.values;
  }

  /**
   * Returns one entry. If the folder has changed, checks only this file: during an import of many files, it would be
   * slow to check all others each time.
   */
  get(name: string): T | undefined {
    const { mtimeNs } = statSync(this.path, { bigint: true });
    if (mtimeNs === this.mtimeNs && this.unread.size === 0) return this.values.get(name);
    return this.entry(name, new Set())?.value;
  }

  /**
   * Nanoseconds since the last change of the folder. After the clock was set back, `mtimeNs` may be hours in the
   * future: the time since it was first seen counts then.
   */
  private ageOf(mtimeNs: bigint): bigint {
    const now = performance.now();
    if (this.seen?.mtimeNs !== mtimeNs) this.seen = { mtimeNs, at: now };
    const byClock = BigInt(Date.now()) * 1_000_000n - mtimeNs;
    const bySight = BigInt(Math.floor((now - this.seen.at) * 1e6));
    return byClock > bySight ? byClock : bySight;
  }

  /**
   * Whether one of the `unread` files can be opened now. If not, an unchanged folder is not read again: one file may
   * stay unreadable for good, and the folder may hold thousands of others.
   */
  private isMoreReadable(): boolean {
    return [...this.unread].some((name) => {
      try {
        readFileSync(join(this.path, name));
        return true;
      } catch {
        return false;
      }
    });
  }

  /** Paths of the damaged files. */
  damaged(): string[] {
    this.entries();
    return [...this.files].flatMap(([name, { isDamaged }]) => (isDamaged ? join(this.path, name) : []));
  }

  /**
   * Returns the parsed file, from the cache if the file has not changed. A file that cannot be opened is added to
   * `unread` and keeps its last known value.
   */
  private entry(name: string, unread: Set<string>): Entry<T> | undefined {
    const path = join(this.path, name);
    try {
      const { ino, size, mtimeNs } = statSync(path, { bigint: true });
      const mark = `${ino} ${size} ${mtimeNs}`;
      const known = this.files.get(name);
      if (known?.mark === mark) return known;
      return { mark, ...this.readFile(path, name) };
    } catch (error) {
      // Removed by another process since the folder was listed.
      if ((error as NodeJS.ErrnoException).code === 'ENOENT') return undefined;
      if (!this.unread.has(name)) this.report(path, error);
      unread.add(name);
      return this.files.get(name);
    }
  }

  /** A damaged file is reported once and stays in place, so that nothing is lost. */
  private readFile(path: string, name: string): Omit<Entry<T>, 'mark'> {
    const content = readFileSync(path);
    try {
      return { value: this.read(name, content) };
    } catch (error) {
      this.report(path, error);
      return { value: undefined, isDamaged: true };
    }
  }
}
