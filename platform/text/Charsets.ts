import { isUtf8 } from 'node:buffer';
import { analyse } from 'chardet';
import { decode, encodingExists } from 'iconv-lite';

const CYRILLIC = ['windows-1251', 'KOI8-R', 'ISO-8859-5'];
/** The detector gives this much to every charset in which the bytes are possible at all. */
const NO_CONFIDENCE = 10;
const SAMPLE_BYTES = 4000;

/** Names of charsets that many programs write beside any text. */
export const saysNothing = (charset = ''): boolean =>
  /^(utf-?8|(us-?)?ascii|(x-)?unknown(-8bit)?)?$/i.test(charset);

/** Turns the bytes of values into text, in files that mix charsets, name wrong ones or none. */
export class Charsets {
  private guessed: string | undefined;

  /** `sample` gives the pieces of the file that are not plain ASCII; they are asked for only when they are needed. */
  constructor(private readonly sample: () => Iterable<Buffer>) {}

  decode(bytes: Buffer, named?: string): string {
    if (named && !saysNothing(named) && encodingExists(named)) return decode(bytes, named);
    return decode(bytes, this.charsetOf(bytes));
  }

  /** In which charset the bytes are, when nothing names it. */
  charsetOf(bytes: Buffer): string {
    if (isUtf8(bytes) || isMostlyWhole(bytes.toString())) return 'UTF-8';
    return (this.guessed ??= this.guess());
  }

  /** Among charsets of which none is named, a Cyrillic one is far more likely than the detector believes. */
  private guess(): string {
    const parts: Buffer[] = [];
    let length = 0;
    for (const piece of this.sample()) {
      if (isUtf8(piece)) continue;
      parts.push(piece, Buffer.from(' '));
      if ((length += piece.length) > SAMPLE_BYTES) break;
    }
    const bytes = Buffer.concat(parts);
    const candidates = analyse(bytes)
      .filter(({ name, confidence }) => confidence > NO_CONFIDENCE && !name.startsWith('UTF'))
      .map(({ name }) => name);
    const cyrillic = candidates.find((name) => CYRILLIC.includes(name));
    // A few rare letters pass for Hebrew. In Latin texts, letters with accents hardly ever stand side by side.
    const isCyrillic = /[а-яё]{3}/i.test(decode(bytes, 'windows-1251'));
    return cyrillic ?? (isCyrillic ? undefined : candidates[0]) ?? 'windows-1251';
  }
}

/** UTF-8 in which a letter was cut through; in a text of another charset nearly no letter would be whole. */
const isMostlyWhole = (text: string): boolean =>
  (text.match(/[^\0-\x7f\ufffd]/g)?.length ?? 0) > 2 * (text.match(/\ufffd/g)?.length ?? 0);
