import { inflateSync } from 'node:zlib';
import {
  PDFArray,
  PDFContext,
  PDFDict,
  PDFName,
  PDFNumber,
  PDFObjectParser,
  type PDFRawStream,
} from '@cantoo/pdf-lib';

/** The location of an object: a byte offset, or an index in an object stream. */
export type XrefEntry = { readonly at: number } | { readonly stream: number; readonly index: number };

export interface XrefTable {
  /** Byte offset of the newest section. */
  readonly start: number;
  /** Reference to the document catalog. */
  readonly root: string;
  /** By object number. Undefined for deleted objects. */
  readonly places: ReadonlyMap<number, XrefEntry | undefined>;
}

interface Section {
  readonly places: readonly (readonly [number, XrefEntry | undefined])[];
  readonly trailer: PDFDict;
}

/** Readers look for `startxref` only in the last 1024 bytes. */
const END_BYTES = 1024;
/** ISO 32000-1, C: readers support no higher object numbers. */
const MAX_OBJECTS = 8_388_608;

/** Throws if the table cannot be read. */
export function readXrefTable(bytes: Buffer): XrefTable {
  const ending = bytes.subarray(-END_BYTES).toString('latin1');
  const newest = Number(/.*startxref\s+(\d+)/s.exec(ending)![1]);
  const { trailer: end } = readSection(bytes, newest);
  const root = end.get(PDFName.of('Root'));
  const size = end.lookupMaybe(PDFName.of('Size'), PDFNumber)?.asNumber() ?? 0;
  if (size > MAX_OBJECTS) throw new Error('More objects than a file can have');
  if (!root) throw new Error('The list does not lead to the pages');
  const starts = [newest];
  const list = new Map<number, XrefEntry | undefined>();
  const seen = new Set<number>();
  for (let start; (start = starts.shift()) !== undefined;) {
    if (seen.has(start)) continue;
    seen.add(start);
    const { places, trailer } = readSection(bytes, start);
    for (const [number, place] of places) if (!list.has(number)) list.set(number, place);
    for (const key of ['XRefStm', 'Prev']) {
      const earlier = trailer.lookupMaybe(PDFName.of(key), PDFNumber);
      if (earlier) starts.push(earlier.asNumber());
    }
  }
  return { start: newest, root: String(root), places: list };
}

function readSection(bytes: Buffer, start: number): Section {
  const [head, word] = /^\s*(?:(xref)|\d+\s+\d+\s+obj)/.exec(bytes.toString('latin1', start, start + 40))!;
  return word ? readTable(bytes, start) : readStream(bytes.subarray(start + head.length));
}

function readTable(bytes: Buffer, start: number): Section {
  const end = bytes.indexOf('trailer', start);
  const words = bytes.toString('latin1', start, end).trim().split(/\s+/);
  const places: [number, XrefEntry | undefined][] = [];
  for (let at = 1; at < words.length;) {
    const first = Number(words[at]);
    const after = first + Number(words[at + 1]);
    at += 2;
    // A damaged file may announce more entries than it has.
    for (let number = first; number < after && at < words.length; number++, at += 3) {
      places.push([number, words[at + 2] === 'n' ? { at: Number(words[at]) } : undefined]);
    }
  }
  const trailer = parse(bytes.subarray(end + 'trailer'.length)) as PDFDict;
  return { places, trailer };
}

const IN_USE = 1;
const IN_STREAM = 2;
/** The maximum length of a number in a cross-reference stream, in bytes. */
const MAX_WIDTH = 8;

function readStream(bytes: Buffer): Section {
  const { dict, contents } = parse(bytes) as PDFRawStream;
  const numbers = (key: string) =>
    dict
      .lookupMaybe(PDFName.of(key), PDFArray)
      ?.asArray()
      .map((item) => (item as PDFNumber).asNumber());
  const widths = numbers('W')!;
  // With rows of 0 bytes, the loop below would never reach the end of the data.
  if (!widths.some(Boolean) || widths.some((width) => width > MAX_WIDTH))
    throw new Error('Rows of no real size');
  const ranges = numbers('Index') ?? [0, dict.lookup(PDFName.of('Size'), PDFNumber).asNumber()];
  const rows = unpack(contents, dict);
  const places: [number, XrefEntry | undefined][] = [];
  let at = 0;
  const next = (width: number): number => {
    let value = 0;
    for (; width > 0; width--) value = value * 256 + rows[at++]!;
    return value;
  };
  for (let range = 0; range < ranges.length; range += 2) {
    const after = ranges[range]! + ranges[range + 1]!;
    for (let number = ranges[range]!; number < after && at < rows.length; number++) {
      const kind = widths[0] === 0 ? IN_USE : next(widths[0]!);
      const [first, second] = [next(widths[1]!), next(widths[2]!)];
      const inStream = kind === IN_STREAM ? { stream: first, index: second } : undefined;
      places.push([number, kind === IN_USE ? { at: first } : inStream]);
    }
  }
  return { places, trailer: dict };
}

/** Decompresses a cross-reference stream. Most of them store the differences between their rows, like PNG images. */
function unpack(contents: Uint8Array, dict: PDFDict): Uint8Array {
  const filter = dict.lookup(PDFName.of('Filter'));
  if (!filter) return contents;
  const settings = dict.lookup(PDFName.of('DecodeParms'));
  const setting = (key: string) =>
    settings instanceof PDFDict ? settings.lookupMaybe(PDFName.of(key), PDFNumber)?.asNumber() : undefined;
  const rows = inflateSync(contents);
  if ((setting('Predictor') ?? 1) < 10) return rows;
  const columns = setting('Columns') ?? 1;
  const plain = new Uint8Array(Math.floor(rows.length / (columns + 1)) * columns);
  for (let at = 0; at < plain.length; at++) {
    const column = at % columns;
    const row = (at - column) / columns;
    const left = column > 0 ? plain[at - 1]! : 0;
    const above = row > 0 ? plain[at - columns]! : 0;
    const corner = column > 0 && row > 0 ? plain[at - columns - 1]! : 0;
    const guess = [0, left, above, (left + above) >> 1, nearest(left, above, corner)];
    plain[at] = rows[row * (columns + 1) + column + 1]! + guess[rows[row * (columns + 1)]!]!;
  }
  return plain;
}

/** The Paeth predictor of PNG. */
function nearest(left: number, above: number, corner: number): number {
  const distance = (value: number) => Math.abs(left + above - corner - value);
  const [best] = [left, above, corner].sort((a, b) => distance(a) - distance(b));
  return best!;
}

const parse = (bytes: Buffer) => PDFObjectParser.forBytes(bytes, PDFContext.create()).parseObject();
