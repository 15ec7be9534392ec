/*
 * Builds small store files byte by byte, then checks what `readSerializedStore` takes out of them
 * and which damage it refuses with a `BerError`.
 */
import { describe, expect, it } from 'vitest';
import { BerError } from '../asn1/ber';
import { concatBytes, fromHex } from '../bytes';
import { readSerializedStore } from './serializedStore';

describe('serialized stores', () => {
  // `length` may differ from the real size of `contents`, so that a header can claim bytes that
  // are not there.
  const element = (kind: number, contents: Uint8Array, length = contents.length): Uint8Array => {
    const header = Buffer.alloc(12);
    [kind, 1, length].forEach((value, i) => header.writeUInt32LE(value, i * 4));
    return concatBytes(header, contents);
  };
  const start = Buffer.from('\0\0\0\0CERT', 'latin1');
  // Twelve zero bytes read as a header of type 0, which ends the store.
  const end = new Uint8Array(12);
  const [first, second, list] = [fromHex('300101'), fromHex('300102'), fromHex('300103')];

  it('give their certificates and lists, and pass over the properties between them', () => {
    const property = element(3, new Uint8Array(20));
    const file = concatBytes(
      start,
      property,
      element(32, first),
      property,
      element(32, second),
      element(33, list),
      end,
    );
    expect(readSerializedStore(file)).toEqual({ certificates: [first, second], revocationLists: [list] });
  });

  // The cut file stops right after a whole element. The reader must throw there, not return the
  // certificate it already has.
  it.each([
    ['another kind of file', first],
    ['a length that lies', concatBytes(start, element(32, first, 0xfffffff0), end)],
    ['a cut file', concatBytes(start, element(32, first))],
  ])('are refused: %s', (_, file) => {
    expect(() => readSerializedStore(file)).toThrow(BerError);
  });
});
