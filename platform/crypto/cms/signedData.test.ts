import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { describe, expect, it } from 'vitest';
import { parsePkcs8 } from '../keys/privateKey';
import { openssl, testFolder, testWorld, type Holder } from '../test/openssl';
import { parseCertificate } from '../x509/certificate';
import { sign } from './sign';
import { readSignedData, writeSignedData, type SignedData } from './signedData';
import { findSignerCertificate, verifySigner, type SignerCheck } from './verifySigner';

const world = testWorld();
const path = (name: string) => join(testFolder(), name);
const text = Buffer.from('Договор на поставку\r\n'.repeat(5000));
writeFileSync(path('contract.txt'), text);

const identity = (holder: Holder) => ({
  certificate: parseCertificate(holder.certificate),
  privateKey: parsePkcs8(holder.key),
});

const checkAll = (signedData: SignedData, file?: string): SignerCheck[] =>
  signedData.signers.map((signer) =>
    verifySigner({
      signedData,
      signer,
      certificate: findSignerCertificate(signedData, signer)!,
      content: file ? { kind: 'file', path: file } : undefined,
    }),
  );

describe('signed data', () => {
  it.each([
    ['attached', ['-nodetach'], false],
    ['attached as a stream', ['-nodetach', '-stream'], false],
    ['attached in PEM', ['-nodetach', '-outform', 'PEM'], false],
    ['detached', [], true],
    ['with a signing-certificate attribute', ['-cades', '-nodetach'], false],
    ['without attributes', ['-noattr', '-nodetach'], false],
  ])('accepts what openssl signs: %s', (_, options, isDetached) => {
    const signers = [world.ivan, world.anna512].flatMap((holder) => [
      '-signer',
      holder.certificateFile,
      '-inkey',
      holder.keyFile,
    ]);
    openssl([
      'cms',
      '-sign',
      '-binary',
      '-in',
      'contract.txt',
      '-outform',
      'DER',
      '-out',
      'theirs.sig',
      ...signers,
      ...options,
    ]);
    const signedData = readSignedData(path('theirs.sig'));
    expect(checkAll(signedData, isDetached ? path('contract.txt') : undefined)).toEqual([
      { state: 'valid' },
      { state: 'valid' },
    ]);
  });

  it.each(['DER', 'PEM'] as const)('signs in %s what openssl accepts', (encoding) => {
    for (const holder of [world.ivan, world.anna512, world.rsa]) {
      for (const detached of [false, true]) {
        const signed = sign({
          ...identity(holder),
          detached,
          content: { kind: 'file', path: path('contract.txt') },
        });
        writeSignedData(signed, path('ours.sig'), encoding);
        const content = detached ? ['-content', 'contract.txt'] : [];
        const files = ['-in', 'ours.sig', '-CAfile', world.chainFile, '-out', 'content.out'];
        openssl(['cms', '-verify', '-cades', '-binary', '-inform', encoding, ...files, ...content]);
        expect(readFileSync(path('content.out'))).toEqual(text);
      }
    }
  });
});
