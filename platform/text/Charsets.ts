import { isUtf8 } from 'node:buffer';
import { analyse } from 'chardet';
import { decode, encodingExists } from 'iconv-lite';

const CYRILLIC = ['windows-1251', 'KOI8-R', 'ISO-8859-5'];
/** `chardet` reports this confidence for a charset that is merely possible. */
const NO_CONFIDENCE = 10;
const SAMPLE_BYTES = 4000;

/** Whether a charset label is unreliable: many programs write these names whatever the real charset is. */
export const isUnreliableCharset = (charset = ''): boolean =>
  /^(utf-?8|(us-?)?ascii|(x-)?unknown(-8bit)?)?$/i.test(charset);

/** Decodes values from files that mix charsets, name none, or name UTF-8 or ASCII by mistake. */
export class Charsets {
  private guessed: string | undefined;

  /** `sample` yields parts of the file, from which the charset is guessed. It is called only if needed. */
  constructor(private readonly sample: () => Iterable<Buffer>) {}

  decode(bytes: Buffer, named?: string): string {
    if (named && !isUnreliableCharset(named) && encodingExists(named)) return decode(bytes, named);
    return decode(bytes, this.charsetOf(bytes));
  }

  /** Detects the charset of bytes without a reliable label. */
  charsetOf(bytes: Buffer): string {
    if (isUtf8(bytes) || isMostlyWhole(bytes.toString())) return 'UTF-8';
    return (this.guessed ??= this.guess());
  }

  /** Prefers Cyrillic charsets: in text without a label, they are far more likely than `chardet` assumes. */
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
    // `chardet` may take a short Cyrillic text for Hebrew. Three Cyrillic letters in a row show that it is Cyrillic: in Latin
    // text, the same bytes would be three accented letters in a row, which hardly ever occur.
    const isCyrillic = /[а-яё]{3}/i.test(decode(bytes, 'windows-1251'));
    return cyrillic ?? (isCyrillic ? undefined : candidates[0]) ?? 'windows-1251';
  }
}

/**
 * Whether `text` was rightly decoded as UTF-8, although a character was cut in two. Then only few characters are invalid; with
 * another charset, nearly all non-ASCII ones would be.
 */
const isMostlyWhole = (text: string): boolean =>
  (text.match(/[^\0-\x7f\ufffd]/g)?.length ?? 0) > 2 * (text.match(/\ufffd/g)?.length ?? 0);
