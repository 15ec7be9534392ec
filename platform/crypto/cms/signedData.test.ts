/*
 * Checks CMS signatures in both directions: what openssl signs must verify here, and what is
 * written here must pass openssl. Keys and certificates are made once when the module loads, and
 * the tests exchange files by name in one shared folder, which is why `contract.txt` is written
 * before they run. Further tests rebuild signatures in unusual encodings or change a document
 * between signing and writing.
 */
import { readFileSync, readdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { describe, expect, it } from 'vitest';
import { hashBytes, hashOid } from '../algorithms/hash';
import { Tag, childrenOf, readBer, type BerValue } from '../asn1/ber';
import { concatBytes, toHex } from '../bytes';
import { parsePkcs8 } from '../keys/privateKey';
import { openssl, testFile, testFolder, testWorld, type Holder, type TestKey } from '../test/openssl';
import { parseCertificate } from '../x509/certificate';
import { sign } from './sign';
import { encodeSignedData, readSignedData, writeSignedData, type SignedData } from './signedData';
import { findSignerCertificate, verifySigner, type SignerCheck } from './verifySigner';

const world = testWorld();
const path = (name: string) => join(testFolder(), name);
/**
 * A line has 38 bytes in UTF-8 (17 Cyrillic letters of two bytes, two spaces, CR and LF), so the
 * document has 190,000.
 */
const text = Buffer.from('Договор на поставку\r\n'.repeat(5000));
writeFileSync(path('contract.txt'), text);

const identity = (holder: Holder) => ({
  certificate: parseCertificate(holder.certificate),
  privateKey: parsePkcs8(holder.key),
});

const issue = (key: TestKey) => world.issuer.issue({ subject: `/CN=${key}`, key });
const [old, ec, ecBrainpool] = [issue('zode2001'), issue('ec'), issue('ecBrainpool')];
const zode = [world.ivan, world.anna512];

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
    ['attached', ['-nodetach'], zode],
    ['attached as a stream', ['-nodetach', '-stream'], zode],
    ['attached in PEM', ['-nodetach', '-outform', 'PEM'], zode],
    ['detached', [], zode],
    ['with a signing-certificate attribute', ['-cades', '-nodetach'], zode],
    ['without attributes', ['-noattr', '-nodetach'], [...zode, ec, ecBrainpool]],
    ['with a key identifier in place of the name', ['-keyid'], zode],
    ['with keys of 2001, RSA and EC', [], [old, world.rsa, ec]],
    ['with RSA-PSS', ['-keyopt', 'rsa_padding_mode:pss', '-keyopt', 'rsa_pss_saltlen:32'], [world.rsa]],
  ])('accepts what openssl signs: %s', (_, options, holders) => {
    // openssl ties each `-inkey` to the `-signer` before it, so the pairs must stay together when
    // a file gets several signers.
    const signers = holders.flatMap((one) => ['-signer', one.certificateFile, '-inkey', one.keyFile]);
    const files = ['-in', 'contract.txt', '-out', 'theirs.sig'];
    // The options have to come last: a later `-outform PEM` overrides the `DER` given here, and
    // `-keyopt` applies to the signer named before it.
    openssl(['cms', '-sign', '-binary', '-outform', 'DER', ...files, ...signers, ...options]);
    const checks = checkAll(readSignedData(path('theirs.sig')), path('contract.txt'));
    expect(checks).toEqual(holders.map(() => ({ state: 'valid' })));
  });

  it('means of the certificates of one key the latest that was there when it signed', () => {
    const request = openssl(['req', '-new', '-key', world.ivan.keyFile, '-subj', '/CN=Иванов']);
    const inDays = (days: number) => new Date(Date.now() + days * 86_400_000);
    // The first certificate starts tomorrow and the second ended 35 days ago, so neither covers
    // the moment of signing. That leaves the third, which started 10 days ago.
    const issued = [
      { notBefore: inDays(1) },
      { notBefore: inDays(-400), notAfter: inDays(-35) },
      { notBefore: inDays(-10) },
    ].map((times) => parseCertificate(world.issuer.issueOn(request, times)));
    const keys = ['-signer', world.ivan.certificateFile, '-inkey', world.ivan.keyFile];
    // `-keyid` identifies the signer by its key, while issuer and serial number would single out
    // one certificate. `-nocerts` keeps the certificate out of the file, so the choice is made
    // among `issued`.
    const form = ['-keyid', '-nocerts', '-outform', 'DER', '-out', 'renewed.sig'];
    openssl(['cms', '-sign', '-in', 'contract.txt', ...keys, ...form]);
    const signed = readSignedData(path('renewed.sig'));
    expect(findSignerCertificate(signed, signed.signers[0]!, issued)).toBe(issued[2]);
  });

  it('takes a signature with an empty content for a detached one, unless its document is empty', () => {
    const content = { kind: 'bytes', bytes: new Uint8Array() } as const;
    // Signs `bytes` as detached and then puts the empty content in. The file gets a content field
    // of zero length, while `messageDigest` is still that of `bytes`.
    const signed = (bytes: Uint8Array) => {
      const request = { ...identity(world.ivan), detached: true, content: { kind: 'bytes', bytes } } as const;
      return readSignedData(encodeSignedData({ ...sign(request), content }, 'DER'));
    };
    const detached = signed(text);
    expect(detached.content).toBeUndefined();
    expect(checkAll(detached, path('contract.txt'))).toEqual([{ state: 'valid' }]);
    // Here the signed digest is that of zero bytes, so the empty field counts as the document and
    // no file is needed.
    expect(checkAll(signed(content.bytes))).toEqual([{ state: 'valid' }]);
  });

  it('accepts signers whose parts are stored in pieces and without lengths', () => {
    const signed = sign({ ...identity(world.ivan), content: { kind: 'bytes', bytes: text } });
    const endless = (tag: number, ...body: Uint8Array[]) =>
      concatBytes(Uint8Array.of(tag, 0x80), ...body, Uint8Array.of(0, 0));
    // Re-encodes a value recursively. An OCTET STRING 04 02 AA BB becomes 24 80 04 02 AA BB 00 00,
    // a constructed string with one piece. Other constructed values (bit 0x20) get an end mark in
    // place of their length, and other primitive ones stay as they are.
    const loose = (value: BerValue): Uint8Array => {
      if (value.tag === Tag.octetString) return endless(0x24, value.raw);
      return value.tag & 0x20 ? endless(value.tag, ...childrenOf(value).map(loose)) : value.raw;
    };
    const raw = loose(readBer(signed.signers[0]!.raw));
    // Encoding takes only `raw` from a signer, so the other copied fields have no effect. The
    // signature was made before the re-encoding, so it verifies only if reading gives back the
    // signed attributes in their definite-length form.
    const read = readSignedData(
      encodeSignedData({ ...signed, signers: [{ ...signed.signers[0]!, raw }] }, 'DER'),
    );
    expect(checkAll(read)).toEqual([{ state: 'valid' }]);
  });

  it.each(['DER', 'PEM'] as const)('signs in %s what openssl accepts', (encoding) => {
    testFile('empty.txt', '');
    for (const holder of [...zode, world.rsa, ec]) {
      for (const [name, detached] of [
        ['contract.txt', false],
        ['contract.txt', true],
        ['empty.txt', false],
      ] as const) {
        const request = {
          ...identity(holder),
          detached,
          content: { kind: 'file', path: path(name) } as const,
        };
        const given = detached ? ['-content', name] : [];
        writeSignedData(sign(request), path('ours.sig'), encoding);
        const files = ['-in', 'ours.sig', '-CAfile', world.chainFile, '-out', 'content.out', ...given];
        // With `-cades`, openssl also requires the signing-certificate attribute and compares its
        // hash with the signer's certificate.
        openssl(['cms', '-verify', '-cades', '-binary', '-inform', encoding, ...files]);
        expect(readFileSync(path('content.out')).equals(readFileSync(path(name)))).toBe(true);
      }
    }
  });

  it('signs a digest in the place of its content, and without attributes', () => {
    const content = {
      kind: 'digest',
      algorithm: hashOid('zode256'),
      value: hashBytes('zode256', text),
    } as const;
    for (const withoutAttributes of [false, true]) {
      // The result must be a detached signature: `writeSignedData` throws for content of the kind
      // `digest`, so `sign` has to leave it out of what it returns.
      const signed = sign({ ...identity(world.ivan), withoutAttributes, content });
      writeSignedData(signed, path('ours.sig'), 'DER');
      const files = ['-in', 'ours.sig', '-CAfile', world.chainFile, '-content', 'contract.txt'];
      openssl(['cms', '-verify', '-binary', '-inform', 'DER', ...files]);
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
    // The target is also the file that is read.
    writeSignedData(sign({ ...identity(anna512), signedData: before, content }), path('co.sig'), 'DER');

    const after = readSignedData(path('co.sig'));
    expect(after.signers.map((signer) => findSignerCertificate(after, signer)?.subjectFriendlyName)).toEqual([
      'Иванов Иван',
      'Анна Петрова',
    ]);
    // Signers are written from their `raw` bytes in the given order, without sorting, so the first
    // one stays first and unchanged.
    expect(toHex(after.signers[0]!.raw)).toBe(toHex(before.signers[0]!.raw));
    expect(checkAll(after, content.path)).toEqual([{ state: 'valid' }, { state: 'valid' }]);
    const given = after.content ? [] : ['-content', 'contract.txt'];
    openssl(['cms', '-verify', '-binary', '-inform', 'DER', '-in', 'co.sig', '-CAfile', chainFile, ...given]);
  });

  it('writes nothing when the content has changed since it was signed', () => {
    const file = testFile('draft.txt', 'Первая редакция');
    const signed = sign({ ...identity(world.ivan), content: { kind: 'file', path: file } });
    // Both texts have 29 bytes, so the size alone does not show the change.
    writeFileSync(file, 'Вторая редакция');
    expect(() => writeSignedData(signed, path('draft.sig'), 'DER')).toThrow('изменился');
    expect(readdirSync(testFolder()).filter((name) => /draft\.sig|\.part$/.test(name))).toEqual([]);
  });
});
