import { closeSync, fstatSync, openSync, readSync, type BigIntStats } from 'node:fs';
import { BerError } from '../asn1/ber';
import type { PathOrBytes } from './content';

/** Random access to the bytes of a file or buffer. */
export interface Source {
  readonly size: number;
  /** Changes when the file is modified or replaced. Empty for bytes in memory. */
  readonly state: string;
  /** Fills `into` with the bytes from the offset `at` and returns how many there were. */
  read(at: number, into: Uint8Array): number;
  close(): void;
}

/** Opens a file or buffer without decoding it. */
export function openPlain(place: PathOrBytes): Source {
  if (typeof place === 'string') return new FileSource(place);
  return {
    size: place.length,
    state: '',
    read(at, into) {
      const part = place.subarray(at, at + into.length);
      into.set(part);
      return part.length;
    },
    close: () => {},
  };
}

export const stateOf = ({ dev, ino, size, mtimeNs, ctimeNs }: BigIntStats): string =>
  [dev, ino, size, mtimeNs, ctimeNs].join(':');

class FileSource implements Source {
  readonly size: number;
  readonly state: string;
  private readonly file: number;

  constructor(path: string) {
    this.file = openSync(path, 'r');
    const stats = fstatSync(this.file, { bigint: true });
    this.size = Number(stats.size);
    this.state = stateOf(stats);
  }

  read(at: number, into: Uint8Array): number {
    let done = 0;
    while (done < into.length) {
      const count = readSync(this.file, into, done, into.length - done, at + done);
      if (count === 0) break;
      done += count;
    }
    return done;
  }

  close(): void {
    closeSync(this.file);
  }
}

const SEQUENCE = 0x30;

/**
 * Opens a CMS structure that is binary or Base64 text, with or without PEM marker lines. Binary structures begin with 0x30
 * (SEQUENCE), their Base64 text with "M" or a marker line.
 */
export function openStructure(place: PathOrBytes): Source {
  const raw = openPlain(place);
  const first = new Uint8Array(1);
  try {
    if (raw.read(0, first) === 0) throw new BerError('Файл пуст');
    return first[0] === SEQUENCE ? raw : new Base64Source(raw);
  } catch (error) {
    raw.close();
    throw error;
  }
}

const DIGIT = 0;
const SPACE = 1;
const END = 2;
const WRONG = 3;

const CODES = new Uint8Array(256).fill(WRONG);
for (const char of 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/')
  CODES[char.charCodeAt(0)] = DIGIT;
for (const char of ' \t\r\n') CODES[char.charCodeAt(0)] = SPACE;
for (const char of '=-') CODES[char.charCodeAt(0)] = END;

/** How many bytes are searched for the first PEM marker line. Some programs write notes above it. */
const MAX_PREAMBLE = 1 << 16;
const PART_DIGITS = 1 << 18;
const PART_BYTES = (PART_DIGITS / 4) * 3;
/**
 * The text is decoded in parts of `PART_DIGITS` digits. This limits the text of a part, white space included: without it, a file
 * full of white space would use up the memory.
 */
const MAX_PART_TEXT = PART_DIGITS * 4;

/** Decodes Base64 text of any size with random access. Only the offsets of all parts and one decoded part are in memory. */
class Base64Source implements Source {
  readonly size: number;
  readonly state: string;
  /** Offsets in the text where each part begins, and where the last one ends. */
  private readonly places: number[] = [];
  private part = { number: -1, bytes: new Uint8Array() };

  constructor(private readonly text: Source) {
    this.state = text.state;
    const digits = this.findParts();
    if (digits % 4 === 1) throw new BerError('The Base64 text is cut off');
    this.size = Math.floor((digits * 3) / 4);
  }

  /** Fills `places` and returns the number of Base64 digits. Counts whole runs of digits, for speed in large files. */
  private findParts(): number {
    const block = new Uint8Array(PART_DIGITS);
    let digits = 0;
    for (let at = this.skipPreamble(); ; at += block.length) {
      const length = this.text.read(at, block);
      for (let i = 0; i < length; i++) {
        const run = i;
        while (i < length && CODES[block[i]!] === DIGIT) i++;
        const next = Math.ceil(digits / PART_DIGITS) * PART_DIGITS;
        if (digits + i - run > next) this.places.push(at + run + next - digits);
        digits += i - run;
        const code = i < length ? CODES[block[i]!] : SPACE;
        if (code === WRONG) throw new BerError('Neither a binary structure nor Base64 text');
        if (code === END) {
          this.places.push(at + i);
          return digits;
        }
      }
      if (length < block.length) {
        this.places.push(at + length);
        return digits;
      }
    }
  }

  private skipPreamble(): number {
    const head = new Uint8Array(MAX_PREAMBLE);
    const text = Buffer.from(head.buffer, 0, this.text.read(0, head)).toString('latin1');
    const marker = /-----BEGIN [^\r\n]*-----/.exec(text);
    if (marker) return marker.index + marker[0].length;
    return text.startsWith('\xef\xbb\xbf') ? 3 : 0;
  }

  private decoded(number: number): Uint8Array {
    if (this.part.number !== number) {
      const start = this.places[number]!;
      const length = this.places[number + 1]! - start;
      if (length > MAX_PART_TEXT) throw new BerError('The Base64 text is mostly empty space');
      const text = Buffer.alloc(length);
      this.text.read(start, text);
      this.part = { number, bytes: Buffer.from(text.toString('latin1'), 'base64') };
    }
    return this.part.bytes;
  }

  read(at: number, into: Uint8Array): number {
    const length = Math.max(0, Math.min(into.length, this.size - at));
    for (let done = 0; done < length;) {
      const number = Math.floor((at + done) / PART_BYTES);
      const from = at + done - number * PART_BYTES;
      const piece = this.decoded(number).subarray(from, from + length - done);
      if (piece.length === 0) throw new BerError('The Base64 text has changed');
      into.set(piece, done);
      done += piece.length;
    }
    return length;
  }

  close(): void {
    this.text.close();
  }
}
