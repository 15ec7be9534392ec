/*
 * Checks password-protected files against openssl in both directions: it makes files for the code
 * to open, and opens files that the code builds. A recovered key is accepted if a signature made
 * with it verifies with the public key of the certificate. Other cases build or alter bytes by
 * hand and expect damage, a wrong password and excessive work to end in the right error class.
 */
import { isDeepStrictEqual } from 'node:util';
import { describe, expect, it, vi } from 'vitest';
import { BerError, childrenOf, constructedContextTag, octetsOf, readBer } from '../asn1/ber';
import { der, derInteger, derNull, derOctets, derOid, derSequence } from '../asn1/der';
import { concatBytes, toHex } from '../bytes';
import { parsePkcs8, type PrivateKey } from '../keys/privateKey';
import { TestAuthority, openssl, testFile, testWorld, type Holder } from '../test/openssl';
import { parseCertificate } from '../x509/certificate';
import { toPem } from '../x509/pem';
import { buildRequest, parseRequest } from '../x509/request';
import { verifySigned } from '../x509/signed';
import { buildEncryptedPkcs8, openEncryptedPkcs8 } from './encryptedPkcs8';
import { DamagedFileError, WrongPasswordError } from './errors';
import { buildPkcs12, expectPkcs12, openPkcs12 } from './pkcs12';

/**
 * The non-ASCII characters make the UTF-8 and UTF-16 forms differ in more than zero bytes, so a
 * mix-up of encodings shows.
 */
const PASSWORD = 'Пароль №1 "с пробелом"';

/**
 * Functions delay the use of `testWorld` until a test runs. `ec` makes a new holder on each call,
 * so a test has to take key and certificate from a single result.
 */
const people = {
  ivan: () => testWorld().ivan,
  anna: () => testWorld().anna512,
  rsa: () => testWorld().rsa,
  ec: () => new TestAuthority({ subject: '/CN=EC', key: 'ec' }),
} as const;
type Person = keyof typeof people;

/** A PKCS#12 file as openssl writes it. */
function exported(holder: Holder, password: string, more: readonly string[] = []): Uint8Array {
  const { certificateFile, keyFile } = holder;
  const files = ['-in', certificateFile, '-inkey', keyFile, '-name', 'Мой ключ'];
  return new Uint8Array(openssl(['pkcs12', '-export', ...files, '-passout', `pass:${password}`, ...more]));
}

/** Whether the certificate verifies what the key signs. */
function belongTogether(key: PrivateKey, certificate: Uint8Array): boolean {
  // The request is signed with `key`, so checking it with the certificate's public key shows that
  // the two match.
  const { subject, publicKey } = parseCertificate(certificate);
  return verifySigned(parseRequest(buildRequest({ subject, key })), publicKey);
}

const encryptedBy = (cipher: string, mac: string): string[] => [
  ...['-keypbe', cipher, '-certpbe', cipher],
  ...['-macalg', mac],
];

describe('PKCS#12 files', () => {
  // The rows take different paths: national hashes try PBKDF2 for the MAC key first, `-legacy`
  // leads to `OLD_SCHEMES`, and without a MAC the password is judged by decryption alone. With
  // `-certpbe NONE` the key still needs the password.
  it.each<[string, Person, string, readonly string[]]>([
    ['28147-89', 'ivan', PASSWORD, encryptedBy('gost89', 'md_gost12_512')],
    ['Magma', 'ivan', PASSWORD, encryptedBy('magma-ctr-acpkm', 'md_gost12_256')],
    ['Kuznyechik', 'anna', PASSWORD, encryptedBy('kuznyechik-ctr-acpkm', 'md_gost94')],
    ['AES', 'rsa', PASSWORD, []],
    ['AES and an empty password', 'ec', '', []],
    ['triple DES and RC2 of 40 bits', 'rsa', PASSWORD, ['-legacy']],
    ['two-key triple DES', 'ec', 'abc', ['-legacy', ...encryptedBy('PBE-SHA1-2DES', 'sha1')]],
    ['RC2 of 128 bits', 'ec', 'abc', ['-legacy', ...encryptedBy('PBE-SHA1-RC2-128', 'sha1')]],
    ['no authentication code', 'ivan', PASSWORD, ['-nomac']],
    ['certificates in the clear', 'ivan', PASSWORD, ['-certpbe', 'NONE']],
  ])('of openssl with %s are opened', (_, person, password, more) => {
    const file = exported(people[person](), password, more);
    expectPkcs12(file);
    const { keys, certificates } = openPkcs12(file, password);
    expect(certificates).toHaveLength(1);
    expect(keys).toMatchObject([{ friendlyName: 'Мой ключ', localKeyId: certificates[0]!.localKeyId }]);
    expect(belongTogether(keys[0]!.key, certificates[0]!.der)).toBe(true);
    expect(() => openPkcs12(file, 'другой')).toThrow(WrongPasswordError);
  });

  it('of programs that took the national hash like any other are opened', () => {
    // With this setting openssl does not use PBKDF2 for the MAC key, so the file opens only if
    // `macKeys` goes on to `pkcs12Key`. Only the export needs it.
    vi.stubEnv('LEGACY_GOST_PKCS12', '1');
    const file = exported(people.ivan(), PASSWORD, encryptedBy('gost89', 'md_gost12_256'));
    vi.unstubAllEnvs();
    expect(openPkcs12(file, PASSWORD).keys).toHaveLength(1);
  });

  it.each<Person>(['ivan', 'anna', 'rsa'])(
    'made here for %s are opened by openssl and by ourselves',
    (person) => {
      const { key, certificate, keyFile } = people[person]();
      // The key's own certificate has to come first, because `buildPkcs12` gives the labels to
      // that one.
      const chain = [certificate, testWorld().issuer.certificate];
      const fields = { key: parsePkcs8(key), certificates: chain, password: PASSWORD, friendlyName: 'Иван' };
      const made = buildPkcs12(fields);
      const file = testFile('ours.p12', made);
      // `-nodes` leaves the private key unencrypted in the output, so it can be read again as a
      // PEM file below.
      const opened = openssl(['pkcs12', '-in', file, '-nodes', '-passin', `pass:${PASSWORD}`]);
      for (const der of chain) expect(opened.toString()).toContain(toPem(der, 'CERTIFICATE'));
      const publicKey = (path: string): string => openssl(['pkey', '-in', path, '-pubout']).toString();
      expect(publicKey(testFile('ours.pem', opened))).toBe(publicKey(keyFile));

      const { keys, certificates } = openPkcs12(made, PASSWORD);
      expect(certificates.map(({ der }) => toHex(der))).toEqual(chain.map(toHex));
      expect(keys[0]!.friendlyName).toBe('Иван');
      expect(belongTogether(keys[0]!.key, certificate)).toBe(true);
    },
  );

  it('in pieces of indefinite length, as some programs stream them, are opened', () => {
    const file = exported(people.rsa(), PASSWORD);
    const [version, authSafe, mac] = childrenOf(readBer(file)).map(({ raw }) => raw);
    const [type, content] = childrenOf(readBer(authSafe!));
    const bytes = octetsOf(childrenOf(content!)[0]!);
    // A length byte of 0x80 means indefinite; two zero bytes then mark the end.
    const endless = (tag: number, ...parts: Uint8Array[]): Uint8Array =>
      concatBytes(Uint8Array.of(tag, 0x80), ...parts, Uint8Array.of(0, 0));
    // 0x24 is an OCTET STRING made of parts, here the first 1000 bytes and the rest. The MAC is
    // copied as it was: it covers the joined bytes, not their framing, so it matches only if the
    // reader joins the parts correctly.
    const pieces = endless(0x24, derOctets(bytes.subarray(0, 1000)), derOctets(bytes.subarray(1000)));
    const streamed = endless(0x30, version!, endless(0x30, type!.raw, endless(0xa0, pieces)), mac!);
    expect(openPkcs12(streamed, PASSWORD)).toEqual(openPkcs12(file, PASSWORD));
  });

  it.each<[string, Person, readonly string[]]>([
    ['28147-89', 'ivan', encryptedBy('gost89', 'md_gost12_512')],
    ['AES', 'rsa', []],
    ['RC2 and triple DES', 'rsa', ['-legacy']],
  ])('under %s that were changed are told apart from a wrong password', (_, person, more) => {
    const file = exported(people[person](), PASSWORD, more);
    const changed = file.slice();
    // One flipped bit breaks the MAC, but the right password still turns an encrypted part into a
    // plausible structure. `open` takes that as proof of the password and reports damage.
    changed[400]! ^= 1;
    expect(() => openPkcs12(changed, PASSWORD)).toThrow(DamagedFileError);
    expect(() => openPkcs12(changed, 'другой')).toThrow(WrongPasswordError);
  });

  it('are told from other files before a password is known', () => {
    const file = exported(people.rsa(), PASSWORD);
    // The cut file is shorter than its outer length says. The certificate below is a complete
    // SEQUENCE, but does not start with the version number 3.
    expect(() => expectPkcs12(file.subarray(0, 900))).toThrow(BerError);
    expect(() => expectPkcs12(people.ivan().certificate)).toThrow(BerError);
  });
});

describe('encrypted private keys', () => {
  // The AES row uses the default PRF of PBKDF2, which openssl leaves out of the file, so
  // `deriveKey` has to fill it in. These files have no MAC: the decrypted bytes alone must show a
  // wrong password.
  it.each<[string, Person, readonly string[]]>([
    ['28147-89', 'ivan', ['-v2', 'gost89']],
    ['AES', 'rsa', ['-v2', 'aes-128-cbc', '-v2prf', 'hmacWithSHA1']],
    ['scrypt', 'ec', ['-scrypt']],
    ['triple DES', 'rsa', ['-v1', 'PBE-SHA1-3DES']],
  ])('of openssl under %s are opened', (_, person, more) => {
    const { keyFile, certificate } = people[person]();
    const password = ['-passout', `pass:${PASSWORD}`];
    const file = new Uint8Array(
      openssl(['pkcs8', '-topk8', '-in', keyFile, '-outform', 'DER', ...password, ...more]),
    );
    expect(belongTogether(openEncryptedPkcs8(file, PASSWORD), certificate)).toBe(true);
    expect(() => openEncryptedPkcs8(file, 'другой')).toThrow(WrongPasswordError);
  });

  it.each<Person>(['anna', 'rsa'])('made here for %s are opened by openssl', (person) => {
    const { key, keyFile } = people[person]();
    const file = testFile('ours.p8', buildEncryptedPkcs8(parsePkcs8(key), PASSWORD));
    const opened = openssl(['pkey', '-inform', 'DER', '-in', file, '-passin', `pass:${PASSWORD}`, '-pubout']);
    expect(opened.toString()).toBe(openssl(['pkey', '-in', keyFile, '-pubout']).toString());
  });
});

describe('hostile files', () => {
  const data = '1.2.840.113549.1.7.1';
  const salt = derOctets(new Uint8Array(8));

  // The encrypted data is just zeros, which does not matter: the derivation has to be refused
  // before anything is decrypted.
  function protectedBy(derivation: string, ...parameters: readonly Uint8Array[]): Uint8Array {
    const aes = derSequence(derOid('2.16.840.1.101.3.4.1.42'), derOctets(new Uint8Array(16)));
    const key = derSequence(derOid(derivation), derSequence(salt, ...parameters));
    const pbes2 = derSequence(derOid('1.2.840.113549.1.5.13'), derSequence(key, aes));
    return derSequence(pbes2, derOctets(new Uint8Array(64)));
  }

  it.each<[string, () => void]>([
    [
      'an authentication code after 2 billion repetitions',
      () => {
        const contents = derSequence(derOid(data), der(constructedContextTag(0), derOctets(derSequence())));
        const digest = derSequence(
          derSequence(derOid('1.3.14.3.2.26'), derNull()),
          derOctets(new Uint8Array(20)),
        );
        // At a cost of 2 each, these repetitions come to about 4.3 billion, against a budget of 3
        // million. They also exceed the 700 000 allowed for one key.
        const mac = derSequence(digest, salt, derInteger(2 ** 31 - 1));
        openPkcs12(derSequence(derInteger(3), contents, mac), 'abc');
      },
    ],
    [
      'a key after 2^70 repetitions',
      () => openEncryptedPkcs8(protectedBy('1.2.840.113549.1.5.12', derInteger(2n ** 70n)), 'abc'),
    ],
    [
      'a key that takes gigabytes of memory',
      () => {
        // The product is 2^27, above the limit of 2^20. scrypt would need about 128 · 2^27 bytes,
        // or 16 GiB.
        const cost = [2 ** 24, 8, 1].map((value) => derInteger(value));
        openEncryptedPkcs8(protectedBy('1.3.6.1.4.1.11591.4.11', ...cost), 'abc');
      },
    ],
  ])('are refused at once: %s', (_, open) => {
    expect(open).toThrow(DamagedFileError);
  });

  it('end in an error or open unchanged, wherever a byte differs', () => {
    // A single iteration keeps each opening quick, since the loop opens the file once per byte.
    const file = exported(people.ivan(), 'abc', [...encryptedBy('gost89', 'md_gost12_256'), '-iter', '1']);
    const original = openPkcs12(file, 'abc');
    // Collecting the surprises lets a failure list them together, with equal messages merged.
    const strange = new Set<string>();
    for (let at = 0; at < file.length; at++) {
      // Every fifth position cuts the file there, and the others flip one bit: 10 leaves 10 bytes,
      // 11 flips bit 3 of byte 11. Position 0 gives an empty file.
      const changed = file.slice(0, at % 5 === 0 ? at : file.length);
      if (at < changed.length) changed[at]! ^= 1 << (at % 8);
      try {
        const contents = openPkcs12(changed, 'abc');
        // Some bytes do not affect the result, so a changed file may open, but then with the same
        // contents.
        if (!isDeepStrictEqual(contents, original))
          strange.add(`other contents after a change of byte ${at}`);
      } catch (error) {
        const expected = error instanceof DamagedFileError || error instanceof WrongPasswordError;
        if (!expected) strange.add(String(error));
      }
    }
    expect([...strange]).toEqual([]);
  });
});
