import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { describe, expect, it } from 'vitest';
import { parsePkcs8 } from '../keys/privateKey';
import { openssl, testFile, testFolder, testWorld, type Holder } from '../test/openssl';
import { parseCertificate } from '../x509/certificate';
import { decryptFile, encryptFile, type ContentCipher } from './envelopedData';

const world = testWorld();
const path = (name: string) => join(testFolder(), name);

const keyHolder = (holder: Holder) => ({
  certificate: parseCertificate(holder.certificate),
  privateKey: parsePkcs8(holder.key),
});
const everybody = [world.ivan, world.anna512, world.rsa];
const recipients = everybody.map(({ certificate }) => parseCertificate(certificate));

/** Over several of the sections after which the ciphers change their key. */
const long = Buffer.alloc(700_001, 'Секретный договор. ');
const short = long.subarray(0, 1000);

describe('enveloped data', () => {
  it.each([
    'gost89',
    'magma-ctr-acpkm',
    'kuznyechik-ctr-acpkm',
    'magma-ctr-acpkm-omac',
    'kuznyechik-ctr-acpkm-omac',
    'aes-128-cbc',
    'des3',
  ])('opens what openssl encrypts with %s', (cipher) => {
    testFile('plain', long);
    const holders = cipher === 'aes-128-cbc' || cipher === 'des3' ? [world.rsa] : everybody;
    for (const stream of [[], ['-stream']]) {
      const files = ['-in', 'plain', '-out', 'theirs.enc', ...holders.map((one) => one.certificateFile)];
      openssl(['cms', '-encrypt', '-binary', `-${cipher}`, '-outform', 'DER', ...stream, ...files]);
      for (const holder of holders) {
        decryptFile({ from: path('theirs.enc'), keys: [keyHolder(holder)] }, path('opened'));
        expect(readFileSync(path('opened')).equals(long)).toBe(true);
      }
    }
  });

  it.each<[ContentCipher, 'keyTransport' | 'keyAgreement', Buffer]>([
    ['zode28147', 'keyTransport', long],
    ['zode28147', 'keyAgreement', long],
    // openssl takes sections of another size for longer contents in these modes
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
});
