/*
 * Tests the ciphers and authentication codes in two ways: against fixed published examples, and
 * against the openssl command on random data. `inPieces` cuts the data at random places, so the
 * state that a cipher carries from one `update` to the next is tested too. Results are compared as
 * hex strings, which makes a failure readable.
 */
import { randomBytes, randomInt } from 'node:crypto';
import { describe, expect, it, vi } from 'vitest';
import { concatBytes, fromHex, toHex } from '../bytes';
import { openssl } from '../test/openssl';
import {
  cfb28147,
  createOmac,
  ctrAcpkm,
  imit28147,
  omac,
  type BlockCipher,
  type SboxName,
  type StreamCipher,
} from './ciphers';

/** Feeds the data in pieces of random length. */
function inPieces(cipher: StreamCipher, data: Uint8Array): Uint8Array {
  const out: Uint8Array[] = [];
  for (let at = 0; at < data.length;) {
    // The inner call draws the limit and the outer one a length below it, so pieces have 1 to 4998
    // bytes and short ones are common. `end` may lie past the data: `subarray` cuts it off and the
    // loop stops.
    const end = at + randomInt(1, randomInt(2, 5000));
    out.push(cipher.update(data.subarray(at, end)));
    at = end;
  }
  return concatBytes(...out, cipher.final());
}

describe('the examples of R 34.13-2015, appendix A, and R 1323565.1.017-2018', () => {
  const MAGMA = {
    cipher: 'magma' as const,
    key: fromHex('ffeeddccbbaa99887766554433221100f0f1f2f3f4f5f6f7f8f9fafbfcfdfeff'),
    iv: fromHex('12345678'),
  };
  const MAGMA_TEXT = fromHex('92def06b3c130a59db54c704f8189d204a98fb2e67a8024c8912409b17b57e41');
  const KUZNYECHIK = {
    cipher: 'kuznyechik' as const,
    key: fromHex('8899aabbccddeeff0011223344556677fedcba98765432100123456789abcdef'),
    iv: fromHex('1234567890abcef0'),
  };
  const KUZNYECHIK_TEXT = fromHex(
    '1122334455667700ffeeddccbbaa998800112233445566778899aabbcceeff0a112233445566778899aabbcceeff0a002233445566778899aabbcceeff0a0011',
  );

  it('counter mode', () => {
    expect(toHex(ctrAcpkm(MAGMA).update(MAGMA_TEXT))).toBe(
      '4e98110c97b7b93c3e250d93d6e85d69136d868807b2dbef568eb680ab52a12d',
    );
    expect(toHex(ctrAcpkm(KUZNYECHIK).update(KUZNYECHIK_TEXT))).toBe(
      'f195d8bec10ed1dbd57b5fa240bda1b885eee733f6a13e5df33ce4b33c45dee4a5eae88be6356ed3d5e877f13564a3a5cb91fab1f20cbab6d1c6d15820bdba73',
    );
  });

  it('counter mode with a key that changes', () => {
    // The key changes after 32 bytes, which is two blocks. The first 32 bytes therefore equal
    // those of the test above, and the output differs only from there on.
    expect(toHex(ctrAcpkm({ ...KUZNYECHIK, sectionSize: 32 }).update(KUZNYECHIK_TEXT))).toBe(
      'f195d8bec10ed1dbd57b5fa240bda1b885eee733f6a13e5df33ce4b33c45dee44bceeb8f646f4c55001706275e85e800587c4df568d094393e4834afd0805046',
    );
  });

  it('authentication codes', () => {
    // The examples give codes cut to half a block, 4 and 8 bytes, while `omac` returns the whole
    // block. So only the start is compared.
    expect(toHex(omac('magma', MAGMA.key, MAGMA_TEXT))).toMatch(/^154e7210/);
    expect(toHex(omac('kuznyechik', KUZNYECHIK.key, KUZNYECHIK_TEXT))).toMatch(/^336f4d296059fbe3/);
  });
});

describe('against openssl, on random data in pieces of random length', () => {
  const key = randomBytes(32);
  const encrypted = (cipher: string, iv: Uint8Array, data: Uint8Array, key: Uint8Array) =>
    new Uint8Array(openssl(['enc', `-${cipher}`, '-K', toHex(key), '-iv', toHex(iv)], { input: data }));

  // With a key of ones every addition carries.
  it.each([
    ['a random key', key],
    ['a key of ones', new Uint8Array(32).fill(255)],
  ])('28147-89 both ways with %s', (_name, key) => {
    const iv = randomBytes(8);
    // Less than a block, one block, a full 1024 bytes before the key changes, one byte past that,
    // and a long text with 195 key changes and an incomplete last block.
    for (const length of [1, 8, 1024, 1025, 200_001]) {
      const data = randomBytes(length);
      const made = inPieces(cfb28147({ key, iv, sbox: 'Z', direction: 'encrypt' }), data);
      expect(toHex(made)).toBe(toHex(encrypted('gost89', iv, data, key)));
      // The pieces are cut anew here, so decryption must not depend on where encryption was cut.
      const back = inPieces(cfb28147({ key, iv, sbox: 'Z', direction: 'decrypt' }), made);
      expect(toHex(back)).toBe(toHex(data));
    }
  });

  it.each<[SboxName, string]>([
    ['Z', 'id-tc26-gost-28147-param-Z'],
    ['test', 'id-Gost28147-89-TestParamSet'],
    ['A', '1.2.643.2.2.31.1'],
    ['B', '1.2.643.2.2.31.2'],
    ['C', '1.2.643.2.2.31.3'],
    ['D', '1.2.643.2.2.31.4'],
  ])('28147-89 with substitution %s', (sbox, set) => {
    const iv = randomBytes(8);
    // 300 bytes end before the first key change at 1024, so this compares the substitution alone.
    const data = randomBytes(300);
    // The substitution is not among the arguments of `encrypted`. The variable must be set when
    // openssl runs, and gone again for the tests that count on its default.
    vi.stubEnv('CRYPT_PARAMS', set);
    const expected = encrypted('gost89', iv, data, key);
    vi.unstubAllEnvs();
    expect(toHex(cfb28147({ key, iv, sbox, direction: 'encrypt' }).update(data))).toBe(toHex(expected));
    expect(toHex(cfb28147({ key, iv, sbox, direction: 'decrypt' }).update(expected))).toBe(toHex(data));
  });

  it('the authentication code of 28147-89', () => {
    // 5 and 8 bytes get a second block of zeros, 9 is padded to 16, and 32 and 1000 are whole
    // blocks.
    for (const length of [5, 8, 9, 32, 1000]) {
      const data = randomBytes(length);
      const args = ['dgst', '-mac', 'gost-mac-12', '-macopt', `hexkey:${toHex(key)}`, '-r'];
      expect(openssl(args, { input: data }).toString()).toContain(toHex(imit28147({ key, sbox: 'Z', data })));
    }
  });

  // The command line below passes no section size, so these numbers must equal the ones openssl
  // uses for each cipher.
  it.each<[BlockCipher, number]>([
    ['magma', 1024],
    ['kuznyechik', 4096],
  ])('%s with a key that changes, and its authentication code', (cipher, sectionSize) => {
    const iv = randomBytes(cipher === 'magma' ? 4 : 8);
    for (const length of [1, 16, 4096, 4097, 200_001]) {
      const data = randomBytes(length);
      // openssl is given 16 bytes for both ciphers: the 4 or 8 bytes of `iv`, then zeros.
      const fullIv = concatBytes(iv, new Uint8Array(16 - iv.length));
      expect(toHex(inPieces(ctrAcpkm({ cipher, key, iv, sectionSize }), data))).toBe(
        toHex(encrypted(`${cipher}-ctr-acpkm`, fullIv, data, key)),
      );
      const mac = createOmac(cipher, key);
      // 200,001 bytes arrive as 70,000, 70,000 and 60,001. The shorter lengths fit in one call.
      for (let at = 0; at < length; at += 70_000) mac.update(data.subarray(at, at + 70_000));
      const args = ['dgst', '-mac', `${cipher}-mac`, '-macopt', `hexkey:${toHex(key)}`, '-r'];
      // openssl prints more than the code on its line, hence `toContain`.
      expect(openssl(args, { input: data }).toString()).toContain(toHex(mac.digest()));
    }
  });
});
