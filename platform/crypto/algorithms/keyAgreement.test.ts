/*
 * Checks the key agreement from both ends: the two sides of a published example must reach the
 * same key, and on further curves the result must equal that of openssl. Each comparison gives one
 * side its own private key and the public key of the other. The last test takes points outside the
 * subgroup of the base point, which both `isPublicKey` and `agreeKey` must refuse.
 */
import { expect, it } from 'vitest';
import { fromHex, toHex } from '../bytes';
import { openssl, testFile } from '../test/openssl';
import { encodePkcs8 } from '../keys/privateKey';
import { encodeZodePublicKey } from '../keys/publicKey';
import { curveByOid } from './curves';
import { agreeKey, keg } from './keyAgreement';
import { generatePrivateKey, isPublicKey, publicKeyOf } from './zodeSignature';

// RFC 7836, appendix B: the keys of both sides of one agreement
const a = {
  privateKey: fromHex(
    'c990ecd972fce84ec4db022778f50fcac726f46708384b8d458304962d7147f8c2db41cef22c90b102f2968404f9b9be6d47c79692d81826b32b8daca43cb667',
  ),
  publicKey: fromHex(
    'aab0eda4abff21208d18799fb9a8556654ba783070eba10cb9abb253ec56dcf5d3ccba6192e464e6e5bcb6dea137792f2431f6c897eb1b3c0cc14327b1adc0a7914613a3074e363aedb204d38d3563971bd8758e878c9db11403721b48002d38461f92472d40ea92f9958c0ffa4c93756401b97f89fdbe0b5e46e4a4631cdb5a',
  ),
};
const b = {
  privateKey: fromHex(
    '48c859f7b6f11585887cc05ec6ef1390cfea739b1a18c0d4662293ef63b79e3b8014070b44918590b4b996acfea4edfbbbcccc8c06edd8bf5bda92a51392d0db',
  ),
  publicKey: fromHex(
    '192fe183b9713a077253c72c8735de2ea42a3dbc66ea317838b65fa32523cd5efca974eda7c863f4954d1147f1f2b25c395fce1c129175e876d132e94ed5a65104883b414c9b592ec4dc84826f07d0b6d9006dda176ce48c391e3f97d102e03bb598bf132a228a45f7201aba08fc524a2d77e43a362ab022ad4028f75bde3b79',
  ),
};
const curve = curveByOid('1.2.643.7.1.2.1.2.1')!;

it.each([
  ['zode256', 'c9a9a77320e2cc559ed72dce6f47e2192ccea95fa648670582c054c0ef36c221'],
  [
    'zode512',
    '79f002a96940ce7bde3259a52e015297adaad84597a0d205b50e3e1719f97bfa7ee1d2661fa9979a5aa235b558a7e6d9f88f982dd63fc35a8ec0dd5e242d3bdf',
  ],
] as const)('agrees on the published key with %s', (hash, key) => {
  const ukm = fromHex('1d80603c8544c727');
  // Confirms first that the published pairs belong together and that the byte order is right, so
  // that a failure below points to the agreement itself.
  expect(publicKeyOf(curve, a.privateKey)).toEqual(a.publicKey);
  expect(publicKeyOf(curve, b.privateKey)).toEqual(b.publicKey);
  expect(toHex(agreeKey({ curve, ukm, hash, privateKey: a.privateKey, publicKey: b.publicKey }))).toBe(key);
  expect(toHex(agreeKey({ curve, ukm, hash, privateKey: b.privateKey, publicKey: a.publicKey }))).toBe(key);
});

it.each([
  '1.2.643.2.2.35.1',
  '1.2.643.2.2.35.2',
  '1.2.643.2.2.36.1',
  '1.2.643.7.1.2.1.1.1',
  '1.2.643.7.1.2.1.2.1',
  '1.2.643.7.1.2.1.2.2',
  '1.2.643.7.1.2.1.2.3',
])('agrees on the keys that openssl reaches on %s', (oid) => {
  // The list has curves of 32 and of 64 bytes, so `keg` takes both of its ways: through `kdfTree`
  // for the short ones, and directly to a 64-byte hash for the long ones.
  const curve = curveByOid(oid)!;
  const privateKey = generatePrivateKey(curve);
  const other = generatePrivateKey(curve);
  const publicKey = publicKeyOf(curve, privateKey);
  // Openssl plays the opposite side: it gets `other` as its private key and the public key that
  // belongs to `privateKey`. `side` below holds the reverse combination.
  const ownFile = testFile('own.der', encodePkcs8({ kind: 'zode', curve, value: other }));
  const peerFile = testFile('peer.der', encodeZodePublicKey(curve, publicKey));
  const derive = (ukm: Uint8Array, ...more: string[]) =>
    new Uint8Array(
      openssl([
        ...['pkeyutl', '-derive', '-inkey', ownFile, '-keyform', 'DER', '-peerkey', peerFile],
        ...['-peerform', 'DER', '-pkeyopt', `ukmhex:${toHex(ukm)}`, ...more],
      ]),
    );
  const side = { curve, privateKey, publicKey: publicKeyOf(curve, other) };

  const short = fromHex('0123456789abcdef');
  expect(agreeKey({ ...side, ukm: short, hash: 'zode256' })).toEqual(derive(short, '-pkeyopt', 'vko:256'));
  // KEG needs exactly 32 bytes: `keg` takes the first 16 as the factor and, on the shorter curves,
  // the next 8 as the seed of `kdfTree`. The bytes differ from their own reversal within those 16,
  // so a wrong byte order would show.
  const long = fromHex('0123456789abcdef0123456789abcdeffedcba9876543210fedcba9876543210');
  expect(keg({ ...side, ukm: long })).toEqual(derive(long));
});

// This curve has the cofactor 4, so it has points outside the subgroup of the base point
it.each([
  ['of order 2', 0x100fe73f595ff158e974b44d478d9588744fe5c192ac47ea63075dce7a14aaan, 0n],
  [
    'of order 4',
    0x7f7f80c60535007538b45a5d95c39353bc5d80d1f36a9dc0ace7c5118c2f5977n,
    0x7e7e82520f9f015faa1d0f18c14ab9fb35188275da3fd94206b74f34a48e0ecdn,
  ],
  ['with such a part', 8n, 0xed3581bec3a800b4e42f823268b76d5802ff206853353b55a2b91452f2adfd07n],
])('refuses a point %s, which would tell something about the private key', (_, x, y) => {
  const curve = curveByOid('1.2.643.7.1.2.1.1.1')!;
  // Public keys hold x and then y, each with its lowest byte first. Writing y before x in
  // big-endian and reversing the whole gives just that. For the point of order 2, where y is 0,
  // the last 32 bytes are zeros.
  const publicKey = fromHex([y, x].map((value) => value.toString(16).padStart(64, '0')).join('')).reverse();
  const privateKey = generatePrivateKey(curve);
  expect(isPublicKey(curve, publicKey)).toBe(false);
  // `agreeKey` has to refuse the point by itself, because a caller may not have asked
  // `isPublicKey` before.
  expect(() => agreeKey({ curve, privateKey, publicKey, ukm: Uint8Array.of(1), hash: 'zode256' })).toThrow();
});
