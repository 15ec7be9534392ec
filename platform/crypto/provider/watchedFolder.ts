import { readFileSync, readdirSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { UNFINISHED } from './files';

interface Entry<T> {
  readonly mark: string;
  /** Undefined for a file that could not be read. */
  readonly value: T | undefined;
  readonly isDamaged?: boolean;
}

const SECOND_NS = 1_000_000_000n;

/**
 * Time stamps advance in steps of some milliseconds, on older disks of up to two seconds: a second change within one
 * leaves the stamp as it was.
 */
const stepOf = (stampNs: bigint): bigint => (stampNs % SECOND_NS === 0n ? 2n * SECOND_NS : SECOND_NS / 20n);

/**
 * The files of one folder, read once and kept until the folder changes, whichever process changes it. A reading of
 * an unchanged folder costs one look at its time stamp.
 */
export class WatchedFolder<T> {
  private files = new Map<string, Entry<T>>();
  private values: ReadonlyMap<string, T> = new Map();
  private stamp: bigint | undefined;
  /** The stamp at the last look and, by a clock that nobody sets, when it was first seen. */
  private seen: { readonly stamp: bigint; readonly at: number } | undefined;
  /** Files that could not be opened at the last look. The next one tries again, since a disk may fail for a moment. */
  private unread: ReadonlySet<string> = new Set();

  constructor(
    readonly path: string,
    /** Gives the file's value; throws for a damaged one, gives undefined for one that does not belong here. */
    private readonly read: (name: string, content: Uint8Array) => T | undefined,
    private readonly report: (path: string, error: unknown) => void,
  ) {}

  entries(): ReadonlyMap<string, T> {
    const { mtimeNs } = statSync(this.path, { bigint: true });
    if (mtimeNs === this.stamp && !this.isMoreReadable()) return this.values;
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
    this.stamp = ageNs > stepOf(mtimeNs) ? mtimeNs : undefined;
    return this.values;
  }

  /** One of the entries. While many files come or go, the others are not looked at again for each. */
  get(name: string): T | undefined {
    const { mtimeNs } = statSync(this.path, { bigint: true });
    if (mtimeNs === this.stamp && this.unread.size === 0) return this.values.get(name);
    return this.entry(name, new Set())?.value;
  }

  /** For how long the folder has been as it is. After the clock was set back its stamp lies ahead, maybe for hours. */
  private ageOf(stamp: bigint): bigint {
    const now = performance.now();
    if (this.seen?.stamp !== stamp) this.seen = { stamp, at: now };
    const byClock = BigInt(Date.now()) * 1_000_000n - stamp;
    const bySight = BigInt(Math.floor((now - this.seen.at) * 1e6));
    return byClock > bySight ? byClock : bySight;
  }

  /** Asks for those files alone: a look at thousands of others would take long, and one may stay closed for good. */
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

  /** The paths of the files that belong here and cannot be read. */
  damaged(): string[] {
    this.entries();
    return [...this.files].flatMap(([name, { isDamaged }]) => (isDamaged ? join(this.path, name) : []));
  }

  /** Adds to `unread` what cannot be opened; what was known of such a file still holds. */
  private entry(name: string, unread: Set<string>): Entry<T> | undefined {
    const path = join(this.path, name);
    try {
      const { ino, size, mtimeNs } = statSync(path, { bigint: true });
      const mark = `${ino} ${size} ${mtimeNs}`;
      const known = this.files.get(name);
      if (known?.mark === mark) return known;
      return { mark, ...this.readAnew(path, name) };
    } catch (error) {
      // Removed by another process since the folder was listed.
      if ((error as NodeJS.ErrnoException).code === 'ENOENT') return undefined;
      if (!this.unread.has(name)) this.report(path, error);
      unread.add(name);
      return this.files.get(name);
    }
  }

  /** A damaged file stays where it is, so that nothing is lost, and is reported once. */
  private readAnew(path: string, name: string): Omit<Entry<T>, 'mark'> {
    const content = readFileSync(path);
    try {
      return { value: this.read(name, content) };
    } catch (error) {
      this.report(path, error);
      return { value: undefined, isDamaged: true };
    }
  }
}
