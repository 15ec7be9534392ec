/*
 * Checks that Base64 text in several layouts gives the same bytes as the binary structure it
 * encodes, whatever the offset.
 */
import { describe, expect, it } from 'vitest';
import { openStructure } from './source';

/** Begins with 0x30 like every structure, and is long enough for several decoded parts. */
const structure = new Uint8Array(700_001).map((_, i) => (i === 0 ? 0x30 : (i * i) >> 3));
const digits = Buffer.from(structure).toString('base64');

describe('a structure as text', () => {
  it.each([
    ['in regular lines', `-----BEGIN CMS-----\n${digits.replace(/.{64}/g, '$&\n')}\n-----END CMS-----\n`],
    ['in one line without marker lines', digits],
    ['without padding, after a byte-order mark', `\ufeff${digits.replace(/=+$/, '')}`],
    [
      'in lines of any length, below a note',
      `Subject: contract\r\n\r\n-----BEGIN PKCS7-----\r\n${digits.replace(/.{1,999}/g, (line) => `${line}\r\n${' '.repeat(line.length % 7)}`)}-----END PKCS7-----`,
    ],
  ])('is read from any offset: %s', (_, text) => {
    const source = openStructure(Buffer.from(text));
    expect(source.size).toBe(structure.length);
    // A decoded part holds 196,608 bytes, so some offsets lie just before or at a boundary. Except
    // at 699,999, where two bytes remain, the reads cross into another part. The last 0 returns to
    // a part that is no longer kept.
    for (const at of [0, 1, 2, 196_607, 196_608, 393_215, 699_999, 0]) {
      const into = Buffer.alloc(300_000);
      const length = source.read(at, into);
      expect(into.subarray(0, length).equals(structure.subarray(at, at + 300_000))).toBe(true);
    }
  });
});
