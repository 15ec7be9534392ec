/*
 * Compares the hashes with published digests and with openssl. The fixed examples go through
 * `hashBytes` or `createHasher94`, while the comparison with openssl feeds many hashers in turns
 * through `createHasher` and `update`. That interleaving matters because hashers of one kind share
 * a module, and each must get its own state back at each step.
 */
import { randomBytes, randomInt } from 'node:crypto';
import { describe, expect, it } from 'vitest';
import { fromHex, toHex } from '../bytes';
import { openssl, testFile } from '../test/openssl';
import { createHasher, HASH_LENGTH, hashBytes, type HashName } from './hash';
import { createHasher94 } from './zodeHashes';

/** The standards print messages and digests as one number: its lowest byte comes first in memory. */
const number = (hex: string) => fromHex(hex).reverse();

describe('R 34.11-2012', () => {
  // RFC 6986, 10.1 and 10.2.
  const M1 = number(
    '323130393837363534333231303938373635343332313039383736353433323130393837363534333231303938373635343332313039383736353433323130',
  );
  // This message has 72 bytes, so it runs over one 64-byte block, while the 63 bytes of M1 stay
  // just below it.
  const M2 = number(
    'fbe2e5f0eee3c820fbeafaebef20fffbf0e1e0f0f520e0ed20e8ece0ebe5f0f2f120fff0eeec20f120faf2fee5e2202ce8f6f3ede220e8e6eee1e8f0f2d1202ce8f0f2e5e220e5d1',
  );

  it.each<[string, HashName, Uint8Array, string]>([
    [
      'M1',
      'zode512',
      M1,
      '486f64c1917879417fef082b3381a4e211c324f074654c38823a7b76f830ad00fa1fbae42b1285c0352f227524bc9ab16254288dd6863dccd5b9f54a1ad0541b',
    ],
    ['M1', 'zode256', M1, '00557be5e584fd52a449b16b0251d05d27f94ab76cbaa6da890b59d8ef1e159d'],
    [
      'M2',
      'zode512',
      M2,
      '28fbc9bada033b1460642bdcddb90c3fb3e56c497ccd0f62b8a2ad4935e85f037613966de4ee00531ae60f3b5a47f8dae06915d5f2f194996fcabf2622e6881e',
    ],
    ['M2', 'zode256', M2, '508f7e553c06501d749a66fc28c6cac0b005746d97537fa85d9e40904efed29d'],
  ])('gives the published digest of %s with %s', (_message, name, message, digest) => {
    // The digest is turned round because the standard prints its highest byte first. `reverse`
    // works in place, which is harmless on an array that nobody else holds.
    expect(toHex(hashBytes(name, message).reverse())).toBe(digest);
  });
});

it('gives the published digests of R 34.11-94', () => {
  const message = new TextEncoder().encode('This is message, length=32 bytes');
  expect(toHex(createHasher94('hashTest').update(message).digest())).toBe(
    'b1c466d37519b82e8319819ff32595e047a28cb6f83eff1c6916a815a637fffa',
  );
  // Without data arguments `update` is not called at all, so this is the digest of the empty
  // message.
  expect(toHex(hashBytes('zode94'))).toBe('981e5f3ca30c841487830f84fb433e13ac1101569b9c13584ac483234cd656c0');
});

it('agrees with openssl however the data is cut, with several hashers at work', () => {
  const options = { zode94: '-md_gost94', zode256: '-md_gost12_256', zode512: '-md_gost12_512' };
  const names = ['zode94', 'zode256', 'zode512'] as const;
  const jobs = [1, 32, 63, 64, 65, 127, 128, 70_000, 200_003].flatMap((length) =>
    names.map((name) => ({ name, data: randomBytes(length), at: 0, hasher: createHasher(name) })),
  );
  // The hashers take turns until the longest message is used up. Those that finish early go on
  // receiving empty pieces, which must not change their digests.
  while (jobs.some((job) => job.at < job.data.length)) {
    for (const job of jobs) {
      // A piece has 1 to length + 1 bytes, so it can also reach past the end, where `subarray`
      // cuts it off. A message of 1 byte is thus complete after the first turn.
      const end = job.at + randomInt(1, job.data.length + 2);
      job.hasher.update(job.data.subarray(job.at, end));
      job.at = end;
    }
  }
  for (const { name, data, hasher } of jobs) {
    const file = testFile('message', data);
    const args = ['dgst', '-r', options[name], file];
    expect(toHex(hasher.digest())).toBe(openssl(args).toString().split(' ')[0]);
  }
});

it.each(Object.entries(HASH_LENGTH))('%s gives a digest of %i bytes', (name, length) => {
  expect(hashBytes(name as HashName, new Uint8Array(3))).toHaveLength(length);
});
