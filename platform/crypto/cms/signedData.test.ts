import { readFileSync, readdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { describe, expect, it } from 'vitest';
import { toHex } from '../bytes';
import { parsePkcs8 } from '../keys/privateKey';
import { openssl, testFile, testFolder, testWorld, type Holder } from '../test/openssl';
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
        expect(readFileSync(path('content.out')).equals(text)).toBe(true);
      }
    }
  });

  it.each([
    ['attached', ['-nodetach']],
    ['attached as a stream', ['-nodetach', '-stream']],
    ['detached', []],
  ])('adds a signer to a file of openssl and keeps the first one byte for byte: %s', (_, options) => {
    const { ivan, anna512, chainFile } = world;
    const first = ['-signer', ivan.certificateFile, '-inkey', ivan.keyFile];
    openssl([
      'cms',
      '-sign',
      '-binary',
      '-in',
      'contract.txt',
      '-outform',
      'DER',
      '-out',
      'co.sig',
      ...first,
      ...options,
    ]);
    const before = readSignedData(path('co.sig'));
    const content = { kind: 'file', path: path('contract.txt') } as const;
    // The target is the very file that is read.
    writeSignedData(sign({ ...identity(anna512), signedData: before, content }), path('co.sig'), 'DER');

    const after = readSignedData(path('co.sig'));
    expect(after.signers.map((signer) => findSignerCertificate(after, signer)?.subjectFriendlyName)).toEqual([
      'Иванов Иван',
      'Анна Петрова',
    ]);
    expect(toHex(after.signers[0]!.raw)).toBe(toHex(before.signers[0]!.raw));
    expect(checkAll(after, content.path)).toEqual([{ state: 'valid' }, { state: 'valid' }]);
    const given = after.content ? [] : ['-content', 'contract.txt'];
    openssl(['cms', '-verify', '-binary', '-inform', 'DER', '-in', 'co.sig', '-CAfile', chainFile, ...given]);
  });

  it('writes nothing when the content has changed since it was signed', () => {
    const file = testFile('draft.txt', 'Первая редакция');
    const signed = sign({ ...identity(world.ivan), content: { kind: 'file', path: file } });
    writeFileSync(file, 'Вторая редакция');
    expect(() => writeSignedData(signed, path('draft.sig'), 'DER')).toThrow('changed');
    expect(readdirSync(testFolder()).filter((name) => /draft\.sig|\.part$/.test(name))).toEqual([]);
  });
});
