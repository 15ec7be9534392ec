import { closeSync, openSync, readSync } from 'node:fs';

/** What stands before the pages of a log, and before each of them: https://sqlite.org/fileformat2.html, 4.1 to 4.3 */
const [LOG_HEADER, PAGE_HEADER] = [32, 24];
const [PAGE_SIZE_AT, SALT_AT] = [8, 16];
const [SIZE_AFTER_COMMIT_AT, PAGE_SALT_AT, CHECKSUM_AT] = [4, 8, 16];

/** More would take long. Logs begin anew after a thousand pages. */
const MOST_FORMER_PAGES = 20_000;

interface InLog {
  /** What the first page of the file has had at this place, from the first of its changes to the last. */
  readonly numbers: readonly number[];
  /** The file lacks what was written into it before this log began: it is an earlier copy. */
  readonly isAhead: boolean;
}

interface Page {
  readonly number: number;
  readonly place: number;
}

/**
 * Looks into the log beside a database that nobody has open. A log begins anew at its start when all of it is in the file, and writes
 * over the former one little by little: what is left of that behind it has to be in the file, too.
 */
export function readLog(file: string, numberAt: number): InLog {
  const opened: number[] = [];
  const open = (path: string): number => {
    opened.push(openSync(path, 'r'));
    return opened.at(-1)!;
  };
  try {
    return lookInto(open(`${file}-wal`), open(file), numberAt);
  } catch {
    // None is there, or opening the database says why it cannot be read.
    return { numbers: [], isAhead: false };
  } finally {
    opened.forEach(closeSync);
  }
}

/** Nothing where the file ends before that. */
function readAt(descriptor: number, place: number, length: number): Buffer | undefined {
  const bytes = Buffer.alloc(length);
  return readSync(descriptor, bytes, 0, length, place) === length ? bytes : undefined;
}

function lookInto(log: number, file: number, numberAt: number): InLog {
  const header = readAt(log, 0, LOG_HEADER);
  // None in a log that a power cut has left empty.
  const pageSize = header?.readUInt32BE(PAGE_SIZE_AT);
  if (!header || !pageSize) return { numbers: [], isAhead: false };
  const salt = header.readUInt32BE(SALT_AT);
  const numbers: number[] = [];
  /** Where each page stands in this log. */
  const places = new Map<number, number[]>();
  let leastSize = Infinity;
  let place = LOG_HEADER;
  for (; ; place += PAGE_HEADER + pageSize) {
    const page = readAt(log, place, PAGE_HEADER + numberAt + 4);
    if (page?.readUInt32BE(PAGE_SALT_AT) !== salt) break;
    const number = page.readUInt32BE(0);
    const known = places.get(number);
    if (known) known.push(place);
    else places.set(number, [place]);
    if (number === 1) numbers.push(page.readUInt32BE(PAGE_HEADER + numberAt));
    leastSize = Math.min(leastSize, page.readUInt32BE(SIZE_AFTER_COMMIT_AT) || Infinity);
  }
  const isMissing = (page: Page): boolean => {
    const inFile = readAt(file, (page.number - 1) * pageSize, pageSize);
    // The file may have become shorter since.
    if (!inFile) return page.number <= leastSize;
    const isAt = (one: number) => inFile.equals(readAt(log, one + PAGE_HEADER, pageSize)!);
    return ![page.place, ...(places.get(page.number) ?? [])].some(isAt);
  };
  const former = formerPages(log, place, pageSize, (salt - 1) >>> 0, header.readUInt32BE(0) % 2 === 1);
  return { numbers, isAhead: former.some(isMissing) };
}

/** The newest pages of the former log from this place on, as far as they were committed. */
function formerPages(
  log: number,
  start: number,
  pageSize: number,
  salt: number,
  isBigEndian: boolean,
): Page[] {
  const committed = new Map<number, Page>();
  let open: Page[] = [];
  let before: Buffer | undefined;
  for (let count = 0, place = start; ; count++, place += PAGE_HEADER + pageSize) {
    const page = readAt(log, place, PAGE_HEADER + pageSize);
    if (page?.readUInt32BE(PAGE_SALT_AT) !== salt) break;
    // A transaction that was undone, or lost by a power cut, was written over as well, perhaps not to its end.
    if (before && !follows(page, before, isBigEndian)) break;
    if (count === MOST_FORMER_PAGES) return [];
    before = page;
    open.push({ number: page.readUInt32BE(0), place });
    if (page.readUInt32BE(SIZE_AFTER_COMMIT_AT) === 0) continue;
    for (const one of open) committed.set(one.number, one);
    open = [];
  }
  return [...committed.values()];
}

/** Each page bears a checksum of its own bytes and all before them. */
function follows(page: Buffer, before: Buffer, isBigEndian: boolean): boolean {
  let [one, other] = [before.readUInt32BE(CHECKSUM_AT), before.readUInt32BE(CHECKSUM_AT + 4)];
  const add = (start: number, end: number) => {
    for (let at = start; at < end; at += 8) {
      one = (one + other + (isBigEndian ? page.readUInt32BE(at) : page.readUInt32LE(at))) >>> 0;
      other = (other + one + (isBigEndian ? page.readUInt32BE(at + 4) : page.readUInt32LE(at + 4))) >>> 0;
    }
  };
  add(0, PAGE_SALT_AT);
  add(PAGE_HEADER, page.length);
  return one === page.readUInt32BE(CHECKSUM_AT) && other === page.readUInt32BE(CHECKSUM_AT + 4);
}
