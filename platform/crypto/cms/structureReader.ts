import { BerError, MAX_DEPTH, Tag } from '../asn1/ber';
import type { Source } from './source';

/**
 * Tag, position and length of a BER value. The value begins at the offset `at`, its contents at `start`. Without `length`, it
 * ends with an end mark (two zero bytes).
 */
export interface Head {
  readonly tag: number;
  readonly at: number;
  readonly start: number;
  readonly length: number | undefined;
}

/** Chunk size in bytes. Large enough to make the cost of a call negligible, small enough for the processor's cache. */
export const PIECE = 1 << 18;
const WINDOW = 1 << 16;
/** Tag, length octet and six bytes of length. */
const MAX_HEAD = 8;
/** Limit in bytes for certificates, CRLs and signers, which are read into memory. The largest known CRLs have 20 MB. */
const MAX_HELD = 1 << 27;

/** Reads a BER structure of any size, with only a small part of it in memory. */
export class StructureReader {
  private readonly window: Uint8Array;
  private windowAt = 0;
  private windowLength = 0;

  constructor(readonly source: Source) {
    this.window = new Uint8Array(Math.min(WINDOW, source.size));
  }

  /** Loads `length` bytes from the offset `at` into `window` (fewer at the end of the source) and returns their index there. */
  private load(at: number, length: number): number {
    if (at < this.windowAt || at + length > this.windowAt + this.windowLength) {
      this.windowAt = at;
      this.windowLength = this.source.read(at, this.window);
    }
    return at - this.windowAt;
  }

  head(at: number): Head {
    const from = this.load(at, MAX_HEAD);
    if (from + 2 > this.windowLength) throw new BerError('The data ends inside a value');
    const tag = this.window[from]!;
    const first = this.window[from + 1]!;
    if ((tag & 0x1f) === 0x1f) throw new BerError('Long tags are not used in signatures');
    if (first === 0x80) {
      if (!(tag & 0x20)) throw new BerError('A plain value of indefinite length');
      return { tag, at, start: at + 2, length: undefined };
    }
    let length = first;
    let start = at + 2;
    if (first > 0x80) {
      const count = first & 0x7f;
      if (count > MAX_HEAD - 2) throw new BerError('A length over the size of any file');
      if (from + 2 + count > this.windowLength) throw new BerError('The data ends inside a length');
      length = 0;
      for (let i = 0; i < count; i++) length = length * 256 + this.window[from + 2 + i]!;
      start += count;
    }
    if (start + length > this.source.size)
      throw new BerError('A value is longer than the data that holds it');
    return { tag, at, start, length };
  }

  expect(at: number, tag: number): Head {
    const head = this.head(at);
    if (head.tag !== tag) {
      throw new BerError(`Tag ${tag.toString(16)} expected, got ${head.tag.toString(16)}`);
    }
    return head;
  }

  /** Whether the contents of `parent` end at `at`. */
  endsAt(parent: Head, at: number): boolean {
    if (parent.length !== undefined) {
      if (at > parent.start + parent.length)
        throw new BerError('A value is longer than the one that holds it');
      return at === parent.start + parent.length;
    }
    const from = this.load(at, 2);
    return from + 2 <= this.windowLength && this.window[from] === 0 && this.window[from + 1] === 0;
  }

  /**
   * Returns the offset after `parent`. Throws if its contents do not end at `at`: if lengths contradict each other, two programs
   * could see two different documents.
   */
  leave(parent: Head, at: number): number {
    if (!this.endsAt(parent, at)) throw new BerError('There is more data than belongs here');
    return parent.length === undefined ? at + 2 : at;
  }

  /** Returns the offset after a value and its end mark. */
  endOf({ start, length }: Head): number {
    if (length !== undefined) return start + length;
    let at = start;
    for (let open = 1; open > 0;) {
      const head = this.head(at);
      at = head.length === undefined ? head.start : head.start + head.length;
      if (head.length === undefined && ++open > MAX_DEPTH)
        throw new BerError('The data is nested too deeply');
      if (head.tag === 0 && head.length === 0) open--;
    }
    return at;
  }

  /** Reads a part of the structure into memory. Not for the content, which may be of any size. */
  hold(from: number, to: number): Uint8Array {
    if (to - from > MAX_HELD) throw new BerError('Certificates and signers larger than any real ones');
    const bytes = new Uint8Array(to - from);
    if (this.source.read(from, bytes) < bytes.length) throw new BerError('The data ends inside a value');
    return bytes;
  }

  /** Copies `length` bytes to `offset` in `into`. Small parts are read through `window`, to save system calls. */
  private copy(at: number, length: number, into: Uint8Array, offset: number): void {
    let found = length;
    if (length >= WINDOW / 4) found = this.source.read(at, into.subarray(offset, offset + length));
    else {
      const from = this.load(at, length);
      found = Math.min(length, this.windowLength - from);
      // For a few bytes, a loop is faster than `subarray`. Hostile files consist of such tiny parts.
      if (found < 64) for (let i = 0; i < found; i++) into[offset + i] = this.window[from + i]!;
      else into.set(this.window.subarray(from, from + found), offset);
    }
    if (found < length) throw new BerError('The data ends inside a value');
  }

  /** Calls `use` with the original bytes from `from` to `to`, in large chunks that share one buffer. */
  eachByte(from: number, to: number, use: (piece: Uint8Array) => void): void {
    const buffer = new Uint8Array(Math.min(PIECE, to - from));
    for (let at = from; at < to; at += buffer.length) {
      const length = Math.min(buffer.length, to - at);
      this.copy(at, length, buffer, 0);
      use(buffer.subarray(0, length));
    }
  }

  /**
   * Calls `use` with the bytes of an OCTET STRING, in large chunks that share one buffer. The string may consist of many small
   * parts, and its tag may be implicit.
   */
  eachPiece(string: Head, use: (piece: Uint8Array) => void): void {
    const buffer = new Uint8Array(Math.min(PIECE, this.source.size));
    let filled = 0;
    const take = (at: number, end: number) => {
      while (at < end) {
        const length = Math.min(end - at, buffer.length - filled);
        this.copy(at, length, buffer, filled);
        at += length;
        filled += length;
        if (filled === buffer.length) {
          use(buffer);
          filled = 0;
        }
      }
      return end;
    };
    /** Copies the bytes of an octet string and its nested parts with `take`. Returns the offset after the string. */
    const walk = (head: Head, depth: number): number => {
      if (!(head.tag & 0x20)) return take(head.start, this.endOf(head));
      if (depth > MAX_DEPTH) throw new BerError('The data is nested too deeply');
      let at = head.start;
      while (!this.endsAt(head, at)) {
        const part = this.head(at);
        if ((part.tag & ~0x20) !== Tag.octetString)
          throw new BerError('Something else inside an octet string');
        at = walk(part, depth + 1);
      }
      return head.length === undefined ? at + 2 : at;
    };
    walk(string, 0);
    if (filled > 0) use(buffer.subarray(0, filled));
  }
}
