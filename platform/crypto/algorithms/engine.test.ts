/*
 * Runs the hashes, ciphers and key wrapping twice, each time with new random secrets, and compares
 * fingerprints of module memory taken before and after the second run. `workWithSecrets` draws its
 * own key, IV and data at each call, so the two runs share no input. The test checks no results of
 * the algorithms.
 */
import { createHash, randomBytes } from 'node:crypto';
import { expect, it } from 'vitest';
import { cfb28147, createOmac, ctrAcpkm } from './ciphers';
import { hmac, pbkdf2 } from './derive';
import { createHasher } from './hash';
import { unwrapKey28147, wrapKey28147 } from './keyWrap';
import { loadWasm } from './loadWasm';

it('leaves no trace of keys and data in the memory of its modules, and takes no more of it', () => {
  const workWithSecrets = () => {
    const [key, iv, data] = [randomBytes(32), randomBytes(8), randomBytes(5001)];
    for (const name of ['zode94', 'zode256', 'zode512'] as const) {
      hmac(name, key, data);
      pbkdf2(name, key, iv, 3, 40);
      createHasher(name).update(data);
    }
    for (const direction of ['encrypt', 'decrypt'] as const) {
      cfb28147({ key, iv, sbox: 'Z', direction }).update(data);
    }
    for (const cipher of ['magma', 'kuznyechik'] as const) {
      // The counter mode takes half a block as its IV: 4 bytes for the 8-byte blocks of Magma, 8
      // bytes for the 16-byte blocks of Kuznyechik.
      const half = iv.subarray(0, cipher === 'magma' ? 4 : 8);
      ctrAcpkm({ cipher, key, iv: half, sectionSize: 1024 }).update(data);
      createOmac(cipher, key).update(data).digest();
    }
    const wrap = { kek: key, ukm: iv, sbox: 'Z' as const };
    // The result of wrapping supplies `encryptedKey` and `mac`. Unwrapping throws if they do not
    // match.
    unwrapKey28147({ ...wrap, ...wrapKey28147({ ...wrap, key: randomBytes(32) }) });
  };
  const contents = () =>
    ['streebog', 'zode94', 'zode28147', 'kuznyechik'].map((name) => {
      const { buffer } = loadWasm<{ memory: WebAssembly.Memory }>(name).memory;
      return `${name}: ${buffer.byteLength} ${createHash('sha256').update(new Uint8Array(buffer)).digest('hex')}`;
    });
  workWithSecrets();
  const before = contents();
  workWithSecrets();
  expect(contents()).toEqual(before);
});
