/*
 * Checks both ways of wrapping a key: the newer one against published examples in both directions,
 * and the older one by a round trip. Damaged input must be refused with the message of the code
 * check, not with a wrong key or some other error.
 */
import { randomBytes } from 'node:crypto';
import { expect, it } from 'vitest';
import { fromHex, toHex } from '../bytes';
import { kexp15, kimp15, unwrapKey28147, wrapKey28147 } from './keyWrap';

it.each([
  ['magma', '67bed654', 'cfd5a12d5b81b6e1e99c916d07900c6ac12703fb3abded55567bf3742c899c755dafe7b42e3a8bd9'],
  [
    'kuznyechik',
    '0909472dd9f26be8',
    'e36184e84e8d736ff36cc2e5ae065dc656b23c20f549b02fdff88e1f3f30d8c29a53f3ca554dbad80de152b9a4625b32',
  ],
] as const)('wraps the key of the published example with %s', (cipher, iv, wrapped) => {
  const options = {
    cipher,
    macKey: fromHex('08090a0b0c0d0e0f0001020304050607101112131415161718191a1b1c1d1e1f'),
    cipherKey: fromHex('202122232425262728292a2b2c2d2e2f38393a3b3c3d3e3f3031323334353637'),
    iv: fromHex(iv),
  };
  const key = fromHex('8899aabbccddeeff0011223344556677fedcba98765432100123456789abcdef');
  expect(toHex(kexp15({ ...options, key }))).toBe(wrapped);
  expect(toHex(kimp15({ ...options, wrapped: fromHex(wrapped) }))).toBe(toHex(key));
});

it('refuses a wrapped key in which one bit has changed, and one that is too short', () => {
  const key = randomBytes(32);
  const options = { kek: randomBytes(32), ukm: randomBytes(8), sbox: 'Z' as const };
  const wrapped = wrapKey28147({ ...options, key });
  expect(toHex(unwrapKey28147({ ...options, ...wrapped }))).toBe(toHex(key));
  // ECB decrypts without noticing the change. It alters the last block of the key, so the code
  // computed from it no longer equals `mac`.
  wrapped.encryptedKey[31]! ^= 1;
  expect(() => unwrapKey28147({ ...options, ...wrapped })).toThrow(/damaged/);

  const newer = { cipher: 'magma' as const, macKey: key, cipherKey: options.kek, iv: randomBytes(4) };
  const exported = kexp15({ ...newer, key });
  exported[0]! ^= 1;
  expect(() => kimp15({ ...newer, wrapped: exported })).toThrow(/damaged/);
  // Seven bytes are less than the 8-byte code of Magma. `kimp15` then takes an empty key and a
  // code of 7 bytes, which fails the comparison of lengths before `timingSafeEqual` could throw
  // its own error.
  expect(() => kimp15({ ...newer, wrapped: exported.subarray(0, 7) })).toThrow(/damaged/);
});
