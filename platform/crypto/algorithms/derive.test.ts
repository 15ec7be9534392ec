/*
 * Tests the key derivation functions, first against fixed published values, then against openssl
 * with a random salt. The second part runs PBKDF2 with each of four hashes, so it covers both the
 * code written here and the branch that uses Node.
 */
import { randomBytes } from 'node:crypto';
import { describe, expect, it } from 'vitest';
import { fromHex, toHex } from '../bytes';
import { openssl } from '../test/openssl';
import { hmac, kdfTree, pbkdf2 } from './derive';

const text = (value: string) => new TextEncoder().encode(value);

describe('the published examples of R 50.1.113-2016 and R 50.1.111-2016', () => {
  const key = Uint8Array.from({ length: 32 }, (_, i) => i);

  it('HMAC', () => {
    const data = fromHex('0126bdb87800af214341456563780100');
    expect(toHex(hmac('zode256', key, data))).toBe(
      'a1aa5f7de402d7b3d323f2991c8d4534013137010a83754fd0af6d7cd4922ed9',
    );
    // Splitting the data into two arguments must give the code of the joined data.
    expect(toHex(hmac('zode512', key, data.subarray(0, 3), data.subarray(3)))).toBe(
      'a59bab22ecae19c65fbde6e5f4e9f5d8549d31f037f9df9b905500e171923a773d5f1530f2ed7e964cb2eedc29e9ad2f3afe93b2814f79f5000ffc0366c251e6',
    );
  });

  it('KDF_TREE', () => {
    // 64 bytes take two HMAC blocks, so the counter values 1 and 2 are both covered.
    expect(toHex(kdfTree(key, fromHex('26bdb878'), fromHex('af21434145656378'), 64))).toBe(
      '22b6837845c6bef65ea71672b265831086d3c76aebe6dae91cad51d83f79d16b' +
        '074c9330599d7f8d712fca54392f4ddde93751206b3584c8f43f9e6dc51531f9',
    );
  });

  // One repetition leaves no rounds for `stretch`, two leave a single round, and 4096 leave 4095.
  it.each([
    [1, '64770af7f748c3b1c9ac831dbcfd85c26111b30a8a657ddc3056b80ca73e040d'],
    [2, '5a585bafdfbb6e8830d6d68aa3b43ac00d2e4aebce01c9b31c2caed56f0236d4'],
    [4096, 'e52deb9a2d2aaff4e2ac9d47a41f34c20376591c67807f0477e32549dc341bc7'],
  ])('PBKDF2 with %i repetitions', (iterations, start) => {
    expect(toHex(pbkdf2('zode512', text('password'), text('salt'), iterations, 32))).toBe(start);
  });
});

it('stretches passwords like openssl, for every hash and length', () => {
  const salt = randomBytes(8);
  for (const [name, digest] of [
    ['zode94', 'md_gost94'],
    ['zode256', 'md_gost12_256'],
    ['zode512', 'md_gost12_512'],
    ['sha256', 'sha256'],
  ] as const) {
    // The key and the IV that openssl would use: 32 and 8 bytes.
    const shown = openssl(
      `enc -gost89 -pbkdf2 -iter 77 -md ${digest} -pass pass:secret -S ${toHex(salt)} -P`.split(' '),
    ).toString();
    const [, key, iv] = /key=(\w+)\s+iv ?=(\w+)/.exec(shown)!;
    // 40 bytes need a second block with the 32-byte hashes, of which only 8 bytes are used.
    expect(toHex(pbkdf2(name, text('secret'), salt, 77, 40)), name).toBe((key! + iv!).toLowerCase());
  }
});
