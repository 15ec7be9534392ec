/*
 * Encodes and decodes small hand-made values to check the BER reader against the DER writer.
 * Numbers and identifiers go through the writer and back through the reader. Damaged input must
 * end in a `BerError` and in no other error.
 */
import { describe, expect, it } from 'vitest';
import { fromHex, toHex } from '../bytes';
import { BerError, childrenOf, integerOf, octetsOf, oidOf, readBer, timeOf } from './ber';
import { derHeader, derInteger, derOid, derSetOf, derTime } from './der';

describe('BER and DER', () => {
  it('reads an octet string cut into pieces under an indefinite length', () => {
    // After the 18 bytes of the value comes a NULL, `0500`, which `raw` must leave out. The inner
    // `2480` is itself cut up, so the pieces are `abcd`, `01` and `02`.
    const value = readBer(fromHex('24800402abcd2480040101000004010200000500'));
    expect(toHex(octetsOf(value))).toBe('abcd0102');
    expect(value.raw.length).toBe(18);
  });

  it.each([
    ['a length that lies', '30847fffffff00'],
    ['a length of 2 GB in a child', '300604847fffffff'],
    ['an indefinite value without end', '3080040100'],
    ['an empty text', ''],
    ['nesting without end', '3080'.repeat(5000)],
  ])('refuses %s', (_, hex) => {
    // `childrenOf` is needed for the child of 2 GB: the outer length of 6 is right, so `readBer`
    // alone accepts that value.
    expect(() => childrenOf(readBer(fromHex(hex)))).toThrow(BerError);
  });

  it.each([0n, 127n, 128n, 255n, 256n, -1n, -128n, -129n, 2n ** 159n])('keeps the number %s', (number) => {
    expect(integerOf(readBer(derInteger(number)))).toBe(number);
  });

  it.each(['1.2.643.7.1.1.1.1', '2.5.29.15', '2.999.3', '0.4.0.1733.2.4'])(
    'keeps the identifier %s',
    (oid) => {
      expect(oidOf(readBer(derOid(oid)))).toBe(oid);
    },
  );

  // The third time is 03:04:05 at +0300, hence 00:04:05 in UTC.
  it.each([
    ['170d3439313233313233353935395a', '2049-12-31T23:59:59.000Z'],
    ['170d3530303130313030303030305a', '1950-01-01T00:00:00.000Z'],
    ['17113230303130323033303430352b30333030', '2020-01-02T00:04:05.000Z'],
    ['181132303530303130313030303030302e355a', '2050-01-01T00:00:00.500Z'],
  ])('reads the time %s', (hex, time) => {
    expect(timeOf(readBer(fromHex(hex))).toISOString()).toBe(time);
  });

  it('refuses a time that does not exist', () => {
    // The text is `201331000000Z`. Its digits fit the pattern, and only the month 13 makes
    // `Date.parse` return NaN.
    expect(() => timeOf(readBer(fromHex('170d3230313333313030303030305a')))).toThrow(BerError);
  });

  it('writes lengths, times and sets in the one form that DER allows', () => {
    expect(toHex(derHeader(0x30, 300))).toBe('3082012c');
    expect(Buffer.from(derTime(new Date('2049-12-31T23:59:59Z'))).toString('latin1', 2)).toBe(
      '491231235959Z',
    );
    expect(Buffer.from(derTime(new Date('2050-01-01T00:00:00Z'))).toString('latin1', 2)).toBe(
      '20500101000000Z',
    );
    expect(toHex(derSetOf([fromHex('0402ff'), fromHex('0401')]))).toBe('310504010402ff');
  });
});
