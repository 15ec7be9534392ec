/*
 * Tests reading, writing and using keys, with openssl as the independent second party. Most tests
 * generate a new key with `makeKey`, have openssl or our code sign the same short text, and pass
 * the signature to `expectVerified`, which also tries altered input. The private key tests instead
 * start from one fixed number and write it in each accepted encoding by hand, so that the results
 * can be compared exactly.
 */
import { describe, expect, it } from 'vitest';
import { childrenOf, readBer } from '../asn1/ber';
import { der, derInteger, derOctets, derSequence } from '../asn1/der';
import { concatBytes, fromHex, toHex } from '../bytes';
import { curveByOid } from '../algorithms/curves';
import { hashBytes } from '../algorithms/hash';
import { openssl, testFile } from '../test/openssl';
import {
  digestNameOf,
  encodePkcs8,
  parsePkcs8,
  publicKeyOfPrivate,
  signDigestWith,
  signWith,
  signatureAlgorithmOf,
} from './privateKey';
import { createVerifier, parsePublicKey, verifyDigestWith, type SignatureAlgorithm } from './publicKey';

const data = new TextEncoder().encode('Договор № 7 от 1 марта');
const dataFile = testFile('contract.txt', data);

function makeKey(args: readonly string[]) {
  const pem = openssl(['genpkey', ...args]);
  const keyFile = testFile('key.pem', pem);
  // `-nocrypt` matters: `parsePkcs8` reads only a PrivateKeyInfo that is not encrypted. The PEM
  // file stays for the openssl commands that sign.
  const pkcs8 = new Uint8Array(openssl(['pkcs8', '-topk8', '-nocrypt', '-in', keyFile, '-outform', 'DER']));
  const spki = new Uint8Array(openssl(['pkey', '-in', keyFile, '-pubout', '-outform', 'DER']));
  return { keyFile, pkcs8, spki };
}

const zode = (algorithm: string, set: string) => ['-algorithm', algorithm, '-pkeyopt', `paramset:${set}`];
const ec = (curve: string) => ['-algorithm', 'EC', '-pkeyopt', `ec_paramgen_curve:${curve}`];
const rsa = (bits: number) => ['-algorithm', 'RSA', '-pkeyopt', `rsa_keygen_bits:${bits}`];

/** Expects the signature to be valid for the data and for its digest, and invalid after any change. */
function expectVerified(spki: Uint8Array, algorithm: SignatureAlgorithm, signature: Uint8Array): void {
  const key = parsePublicKey(spki);
  const check = (signed: Uint8Array, with_: Uint8Array) => {
    const verifier = createVerifier(key, algorithm);
    // The cut after byte 5 falls inside the third letter, as each Cyrillic letter takes two bytes.
    // The verifier must give the same answer for data that arrives in pieces.
    verifier.update(signed.subarray(0, 5));
    verifier.update(signed.subarray(5));
    return verifier.verify(with_);
  };
  // Flips the lowest bit of the last byte. In a DER signature of an EC key this changes only the
  // value of s, so the encoding stays readable and the arithmetic has to refuse it.
  const changed = signature.map((byte, i) => (i === signature.length - 1 ? byte ^ 1 : byte));
  expect(check(data, signature)).toBe(true);
  expect(check(data, changed)).toBe(false);
  expect(check(data.slice(1), signature)).toBe(false);
  // Without a digest name, as for Ed25519, the signature covers the data itself and there is no
  // digest to check.
  if (!algorithm.digest) return;
  const digest = hashBytes(algorithm.digest, data);
  expect(verifyDigestWith(key, algorithm, digest, signature)).toBe(true);
  expect(verifyDigestWith(key, algorithm, digest, changed)).toBe(false);
  // `slice` copies first because `reverse` works in place. A digest in the opposite byte order
  // must not pass.
  expect(verifyDigestWith(key, algorithm, digest.slice().reverse(), signature)).toBe(false);
}

describe('against openssl', () => {
  it.each([
    ...['A', 'B', 'C', 'XA', 'XB', 'TCA', 'TCB', 'TCC', 'TCD'].map((set) => ['gost2012_256', set] as const),
    ...['A', 'B', 'C'].map((set) => ['gost2012_512', set] as const),
  ])('signs and verifies with %s, parameters %s', (kind, set) => {
    const { keyFile, pkcs8, spki } = makeKey(zode(kind, set));
    const key = parsePkcs8(pkcs8);
    const publicKey = publicKeyOfPrivate(key);
    expect(publicKey.zode).toEqual(parsePublicKey(spki).zode);
    // Compares the parsed keys, not the bytes, so our encoding may differ from that of openssl as
    // long as it reads back the same.
    expect(parsePkcs8(encodePkcs8(key))).toEqual(key);

    const hash = kind === 'gost2012_256' ? '-md_gost12_256' : '-md_gost12_512';
    const algorithm = { oid: signatureAlgorithmOf(key).oid, digest: digestNameOf(key) };
    expectVerified(spki, algorithm, openssl(['dgst', hash, '-sign', keyFile, dataFile]));

    const publicFile = testFile('public.der', publicKey.spki);
    const signature = testFile('signature', signWith(key, data));
    // There is no `expect` here: the check rests on openssl, which exits with a non-zero status if
    // the signature does not verify.
    openssl(['dgst', hash, '-verify', publicFile, '-keyform', 'DER', '-signature', signature, dataFile]);
  });

  it('verifies signatures of 2001 and makes none', () => {
    const { keyFile, pkcs8, spki } = makeKey(zode('gost2001', 'A'));
    const signature = openssl(['dgst', '-md_gost94', '-sign', keyFile, dataFile]);
    // The algorithm is written out because `signatureAlgorithmOf` and `digestNameOf` throw for
    // these keys, just as `signWith` does below.
    expectVerified(spki, { oid: '1.2.643.2.2.3', digest: 'zode94' }, signature);
    const key = parsePkcs8(pkcs8);
    expect(publicKeyOfPrivate(key).spki).toEqual(spki);
    expect(toHex(encodePkcs8(key))).toBe(toHex(pkcs8));
    // Matches part of the message from `signingOf`, so a new wording must keep the number.
    expect(() => signWith(key, data)).toThrow('2001');
  });

  it.each([
    ['RSA', rsa(2048), 'sha256'],
    ['P-256', ec('P-256'), 'sha256'],
    ['P-384', ec('P-384'), 'sha384'],
    ['P-521', ec('P-521'), 'sha512'],
  ] as const)('signs and verifies with %s', (name, args, hash) => {
    const { keyFile, pkcs8, spki } = makeKey(args);
    const key = parsePkcs8(pkcs8);
    expect(publicKeyOfPrivate(key).spki).toEqual(spki);
    const algorithm = { oid: signatureAlgorithmOf(key).oid, digest: digestNameOf(key) };
    expect(algorithm.digest).toBe(hash);
    expectVerified(spki, algorithm, openssl(['dgst', `-${hash}`, '-sign', keyFile, dataFile]));
    expectVerified(spki, algorithm, signWith(key, data));
    // `signDigestWith` throws for EC keys, which sign only the data itself.
    if (name === 'RSA') expectVerified(spki, algorithm, signDigestWith(key, hashBytes(hash, data)));
  });

  it('verifies an EC signature over a digest longer than the key', () => {
    const { keyFile, spki } = makeKey(ec('P-256'));
    const signature = openssl(['dgst', '-sha512', '-sign', keyFile, dataFile]);
    // The OID and digest are given by hand, since for a P-256 key `signatureAlgorithmOf` would
    // name SHA-256.
    expectVerified(spki, { oid: '1.2.840.10045.4.3.4', digest: 'sha512' }, signature);
  });

  it('signs and verifies with Ed25519', () => {
    const { keyFile, pkcs8, spki } = makeKey(['-algorithm', 'ED25519']);
    const key = parsePkcs8(pkcs8);
    // Leaves `digest` out on purpose. `digestNameOf` would return sha512 for this key, but that is
    // the hash for the content of a message, not a step of the signature.
    const algorithm = { oid: signatureAlgorithmOf(key).oid };
    expectVerified(
      spki,
      algorithm,
      openssl(['pkeyutl', '-sign', '-rawin', '-inkey', keyFile, '-in', dataFile]),
    );
    expectVerified(spki, algorithm, signWith(key, data));
  });

  // Parameters as in RFC 8017, A.2.3. With a modulus of 1025 bits, the first byte is unused
  it.each([
    ['sha256', 'sha256', 32, 2048],
    ['sha256', 'sha1', 20, 1025],
    ['sha512', 'sha512', 0, 1026],
  ] as const)('verifies RSA-PSS with %s, mask %s, salt %i, %i bits', (hash, mask, salt, bits) => {
    const { keyFile, spki } = makeKey(rsa(bits));
    // The encoded message is one bit shorter than the modulus. With 1025 bits it has 1024, so it
    // fills 128 of the 129 bytes; with 1026 bits it has 1025 and needs all 129, with the top 7
    // bits zero.
    const options = [
      'rsa_padding_mode:pss',
      `rsa_pss_saltlen:${salt}`,
      `rsa_mgf1_md:${mask}`,
      `digest:${hash}`,
    ].flatMap((option) => ['-pkeyopt', option]);
    const digest = testFile('digest', hashBytes(hash, data));
    const signature = openssl(['pkeyutl', '-sign', '-inkey', keyFile, '-in', digest, ...options]);
    const hashes = {
      sha1: '300906052b0e03021a0500',
      sha256: '300d06096086480165030402010500',
      sha512: '300d06096086480165030402030500',
    };
    // MGF1 names its own hash, which may differ from that of the data, as in the case of sha256
    // with sha1.
    const mgf1 = derSequence(fromHex('06092a864886f70d010108'), fromHex(hashes[mask]));
    const parameters = derSequence(
      der(0xa0, fromHex(hashes[hash])),
      der(0xa1, mgf1),
      der(0xa2, derInteger(salt)),
    );
    expectVerified(spki, { oid: '1.2.840.113549.1.1.10', parameters, digest: hash }, signature);
  });
});

describe('private keys', () => {
  // Below q, and odd like q, so that `value + q` can be halved without a remainder. It has all 64
  // hex digits and needs no padding for `fromHex`.
  const value = 0x1234567890abcdef1234567890abcdef1234567890abcdef1234567890abcdefn;
  const curve = curveByOid('1.2.643.7.1.2.1.1.1')!;
  const pkcs8 = encodePkcs8({ kind: 'zode', curve, value: fromHex(value.toString(16)).reverse() });
  const [version, algorithm, octets] = childrenOf(readBer(pkcs8));
  const raw = octets!.body;
  // The key divided by 2 modulo q, followed by the mask 2
  const half = (value + curve.numbers.q) / 2n;
  // At twice the size of the curve, this is read as a key and one mask, which are multiplied: half
  // * 2 = value + q, which is `value` modulo q. In small numbers, with value 3 and q 7, half is 5,
  // and 5 * 2 = 10 gives 3 again.
  const masked = concatBytes(
    fromHex(half.toString(16).padStart(64, '0')).reverse(),
    Uint8Array.of(2, ...new Uint8Array(31)),
  );

  // The reader looks at the length before the tag. A nested octet string or INTEGER adds two bytes
  // here, making 34 or 66, which is no multiple of 32, so only then does the first byte decide.
  it.each([
    ['in a second octet string', derOctets(raw)],
    ['as a number', derInteger(value)],
    ['under a mask', masked],
    ['under a mask in a second octet string', derOctets(masked)],
  ])('reads one written %s', (_, body) => {
    const written = derSequence(version!.raw, algorithm!.raw, derOctets(body));
    expect(parsePkcs8(written)).toEqual(parsePkcs8(pkcs8));
  });

  // Zero and the value of all 0xff have the right length and are stopped only by the range check
  // in `parsePkcs8`. The empty key needs its own test in `readZodeValue`: 0 is a multiple of 32,
  // and the product of no numbers would give a key of 1.
  it.each([
    ['of zero', new Uint8Array(32)],
    ['beyond the order of the curve', new Uint8Array(32).fill(0xff)],
    ['of another length', raw.slice(1)],
    ['without any bytes', new Uint8Array(0)],
  ])('refuses one %s', (_, body) => {
    expect(() => parsePkcs8(derSequence(version!.raw, algorithm!.raw, derOctets(body)))).toThrow();
  });
});

it('refuses a signature of another kind than the key makes', () => {
  const { spki } = makeKey(zode('gost2012_512', 'A'));
  const key = parsePublicKey(spki);
  // In turn: the algorithm of the 256-bit keys for this 512-bit one, an RSA algorithm, and an
  // unknown OID. Each must throw when the verifier is created, before it gets any data.
  expect(() => createVerifier(key, { oid: '1.2.643.7.1.1.3.2' })).toThrow();
  expect(() => createVerifier(key, { oid: '1.2.840.113549.1.1.11' })).toThrow();
  expect(() => createVerifier(key, { oid: '1.2.3' })).toThrow();
});
