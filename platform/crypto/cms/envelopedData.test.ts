/*
 * Checks encryption and decryption of CMS enveloped data against openssl in both directions: files
 * made by openssl are opened by the module, and files made by the module are opened by openssl,
 * with the plain text compared byte for byte. Further tests cover long recipient lists, refusals,
 * damaged content and a file encrypted in place. The tests share one set of holders and one
 * folder, and they reuse file names such as `plain` and `opened`, so a test has to write its input
 * anew before it uses it.
 */
import { readFileSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import { describe, expect, it } from 'vitest';
import { parsePkcs8 } from '../keys/privateKey';
import { openssl, testFile, testFolder, testWorld, type Holder } from '../test/openssl';
import { parseCertificate } from '../x509/certificate';
import { matchesCertificate } from './certificateId';
import type { ContentCipher } from './contentCiphers';
import { decryptBytes, decryptFile, encryptBytes, encryptFile, readRecipients } from './envelopedData';

const world = testWorld();
const path = (name: string) => join(testFolder(), name);

/**
 * Decryption needs both halves: the certificate picks the matching recipient entry, and the
 * private key then opens it.
 */
const keyHolder = (holder: Holder) => ({
  certificate: parseCertificate(holder.certificate),
  privateKey: parsePkcs8(holder.key),
});
const ec = world.issuer.issue({ subject: '/CN=EC Holder', key: 'ec' });
const everybody = [world.ivan, world.anna512, world.rsa, ec];
/**
 * Keeps the order of `everybody`, and later tests rely on it: index 0 is Ivan, 2 is the RSA
 * holder.
 */
const recipients = everybody.map(({ certificate }) => parseCertificate(certificate));

/** Long enough for the ciphers to change their key several times. */
const long = Buffer.alloc(700_001, 'Секретный договор. ');
/**
 * A view on the memory of `long`, not a copy, so a test must not change either of them in place.
 */
const short = long.subarray(0, 1000);

describe('enveloped data', () => {
  it.each([
    ['gost89', everybody],
    ['magma-ctr-acpkm', everybody],
    ['kuznyechik-ctr-acpkm', everybody],
    ['magma-ctr-acpkm-omac', everybody],
    ['kuznyechik-ctr-acpkm-omac', everybody],
    ['aes-128-cbc', [world.rsa, ec]],
    ['des3', [world.rsa]],
  ])('opens what openssl encrypts with %s', (cipher, holders) => {
    testFile('plain', long);
    // With `-stream`, openssl writes indefinite lengths and splits the content into pieces;
    // without it, the lengths are stated. Both forms have to be readable.
    for (const stream of [[], ['-stream']]) {
      const files = ['-in', 'plain', '-out', 'theirs.enc', ...holders.map((one) => one.certificateFile)];
      openssl(['cms', '-encrypt', '-binary', `-${cipher}`, '-outform', 'DER', ...stream, ...files]);
      for (const holder of holders) {
        // One file serves all its holders, but each opens it with only their own key, so every
        // kind of recipient entry is put to use.
        decryptFile({ from: path('theirs.enc'), keys: [keyHolder(holder)] }, path('opened'));
        expect(readFileSync(path('opened')).equals(long)).toBe(true);
      }
    }
  });

  it.each([[], ['-keyopt', 'rsa_oaep_md:sha256']])(
    'opens keys with the newer padding of RSA, %s',
    (...hash) => {
      const { rsa } = world;
      const files = ['-in', testFile('plain', short), '-out', 'oaep.enc', '-recip', rsa.certificateFile];
      const padding = ['-keyopt', 'rsa_padding_mode:oaep', ...hash];
      // `padding` has to come after `files`, because openssl applies `-keyopt` to the recipient
      // named before it.
      openssl(['cms', '-encrypt', '-binary', '-aes256', '-outform', 'DER', ...files, ...padding]);
      decryptFile({ from: path('oaep.enc'), keys: [keyHolder(rsa)] }, path('opened'));
      expect(readFileSync(path('opened')).equals(short)).toBe(true);
    },
  );

  it.each<[ContentCipher, 'keyTransport' | 'keyAgreement', Buffer]>([
    ['zode28147', 'keyTransport', long],
    ['zode28147', 'keyAgreement', long],
    // In these modes, openssl changes the key at other intervals when it decrypts: longer contents would differ
    ['magma', 'keyTransport', short],
    ['magma', 'keyAgreement', short],
    ['kuznyechik', 'keyTransport', short],
    ['kuznyechik', 'keyAgreement', short],
    ['aes256', 'keyTransport', long],
  ])('encrypts with %s and %s what every recipient opens with openssl', (cipher, recipientForm, text) => {
    for (const encoding of ['DER', 'PEM'] as const) {
      const request = { from: testFile('plain', text), recipients, cipher, recipientForm, encoding };
      encryptFile(request, path('ours.enc'));
      for (const { certificateFile, keyFile } of everybody) {
        const key = ['-recip', certificateFile, '-inkey', keyFile];
        const plain = openssl(['cms', '-decrypt', '-binary', '-inform', encoding, '-in', 'ours.enc', ...key]);
        expect(plain.equals(text)).toBe(true);
      }
    }
  });

  it.each(['A', 'B', 'C', 'D'])('opens what older programs encrypt with the substitutions %s', (set) => {
    const elder = world.issuer.issue({ subject: '/CN=2001', key: 'zode2001' });
    // Selects the table of substitutions in the openssl engine
    process.env.CRYPT_PARAMS = `id-Gost28147-89-CryptoPro-${set}-ParamSet`;
    try {
      const files = ['-in', testFile('plain', long), '-out', 'old.enc', elder.certificateFile];
      openssl(['cms', '-encrypt', '-binary', '-gost89', '-outform', 'DER', ...files]);
    } finally {
      // The environment outlives this test, so a value left here would reach later openssl runs.
      // Assigning undefined would not do, as it is stored as the text "undefined".
      delete process.env.CRYPT_PARAMS;
    }
    expect(long.equals(decryptBytes({ from: path('old.enc'), keys: [keyHolder(elder)] }))).toBe(true);
  });

  it('opens for whoever comes last in a whole directory', () => {
    const [ivan, , rsa] = recipients;
    // Ivan's entry is number 6001. `openKey` gets there because it passes over entries of other
    // certificates without trying a key; with `refusal` set, `tryKeys` would give up after 1000
    // trials.
    const many = [...Array.from({ length: 6000 }, () => rsa!), ivan!];
    const from = encryptBytes({ from: short, recipients: many });
    expect(decryptBytes({ from, keys: [keyHolder(world.ivan)] })).toEqual(new Uint8Array(short));
  });

  it('opens only for its recipients, and says so', () => {
    const encrypted = encryptBytes({ from: short, recipients: [recipients[0]!] });
    expect(readRecipients(encrypted).map((id) => matchesCertificate(id, recipients[0]!))).toEqual([true]);
    // No entry names this certificate, so `openKey` has no earlier failure to rethrow and reports
    // its own message.
    expect(() => decryptBytes({ from: encrypted, keys: [keyHolder(world.anna512)] })).toThrow(
      'не для этих ключей',
    );
    expect(() => encryptBytes({ from: short, recipients: [] })).toThrow('получатели');
  });

  it('refuses a changed content that carries an authentication code, and leaves no file behind', () => {
    testFile('plain', long);
    const files = ['-in', 'plain', '-out', 'mac.enc', world.ivan.certificateFile];
    openssl(['cms', '-encrypt', '-binary', '-kuznyechik-ctr-acpkm-omac', '-outform', 'DER', ...files]);
    const changed = readFileSync(path('mac.enc'));
    // The content makes up nearly the whole file, so the middle byte is encrypted content. The
    // structure stays readable, and only the authentication code can reveal the change.
    changed[changed.length >> 1]! ^= 1;
    const request = { from: changed, keys: [keyHolder(world.ivan)] };
    // The code is compared in the last step, after the decrypted pieces have already gone to the
    // sink, so the output must be discarded at that point.
    expect(() => decryptFile(request, path('never'))).toThrow('имитовставка');
    expect(readdirSync(testFolder()).filter((name) => /never|\.part$/.test(name))).toEqual([]);
  });

  it('can take the place of the file that it encrypts, an empty one too', () => {
    for (const text of [long, Buffer.alloc(0)]) {
      const file = testFile('itself.enc', text);
      // Source and target are the same path, so the source must stay readable until the new file
      // is complete. Long contents suit `magma` here, since openssl does not take part.
      encryptFile({ from: file, recipients: [recipients[0]!], cipher: 'magma' }, file);
      const plain = decryptBytes({ from: file, keys: [keyHolder(world.ivan)] });
      expect(text.equals(plain)).toBe(true);
    }
  });
});
