/*
 * Checks that certificates and CRLs survive saving and loading, and that each class accepts only
 * its own kind of file. Fingerprints are compared with those of openssl, so a mistake shared by
 * save and load would still be noticed.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeAll, describe, expect, it } from 'vitest';
import { DataFormat, pki, pkistore } from '../index';
import { openssl, testFile, testFolder, testWorld, type TestWorld } from '../test/openssl';

const { DER, PEM } = DataFormat;
let world: TestWorld;
beforeAll(() => {
  world = testWorld();
});

describe('certificates and lists', () => {
  it.each([DER, PEM])('keep what they are in files of the format %s', (format) => {
    const certificate = pki.Certificate.import(world.ivan.certificate);
    const path = join(testFolder(), `saved.${format}`);
    certificate.save(path, format);
    expect(pki.Certificate.load(path, format).compare(certificate)).toBe(0);
    // Indexing a numeric enum by its value gives the member's name, here "DER" or "PEM", which is
    // just what openssl expects after -inform.
    const print = ['x509', '-noout', '-fingerprint', '-sha1', '-inform', DataFormat[format], '-in', path];
    // Turns output such as "sha1 Fingerprint=AB:CD" into "ABCD"; the expectation then lowers the
    // case.
    const fingerprint = openssl(print).toString().split('=')[1]!.replaceAll(':', '').trim();
    expect([certificate.thumbprint, certificate.hash()]).toEqual(Array(2).fill(fingerprint.toLowerCase()));

    const list = pki.CRL.import(world.revocationLists[0]!);
    list.save(path, format);
    expect(pki.CRL.load(path, format).thumbprint).toBe(list.thumbprint);
  });

  it('are read from Base64 without marker lines, as letters and web pages carry it', () => {
    const certificate = pki.Certificate.import(world.anna512.certificate);
    // The destructuring drops the opening marker line and slice drops the closing one, leaving
    // bare Base64 that is joined with CRLF.
    const [, ...lines] = certificate.export(PEM).toString().trim().split('\n');
    const bare = Buffer.from(lines.slice(0, -1).join('\r\n'));
    expect(pki.Certificate.import(bare, PEM).equals(certificate)).toBe(true);
  });

  it('tell files of another kind by an error', () => {
    const { ivan, revocationLists } = world;
    const files = [ivan.certificateFile, testFile('list', revocationLists[0]!), testFile('text', 'Привет')];
    const key = ['-inkey', ivan.keyFile, '-in', ivan.certificateFile, '-passout', 'pass:'];
    files.push(testFile('keys', openssl(['pkcs12', '-export', ...key])));
    // Gives one row per file and one column per class; a load that throws counts as false.
    const kinds = files.map((file) =>
      [pki.Certificate, pki.CRL, pki.PKCS12].map((kind) => {
        try {
          return kind.load(file) !== undefined;
        } catch {
          return false;
        }
      }),
    );
    expect(kinds).toEqual([
      [true, false, false],
      [false, true, false],
      [false, false, false],
      [false, false, true],
    ]);
  });

  it('come out of a serialized store', () => {
    const { certificate } = world.ivan;
    // Writes each value as four bytes in the byte order of the machine.
    const numbers = (...values: number[]) => Buffer.from(Uint32Array.from(values).buffer);
    const head = [numbers(0), Buffer.from('CERT'), numbers(32, 1, certificate.length)];
    const path = testFile('store.sst', Buffer.concat([...head, certificate, numbers(0, 0, 0)]));
    // The import takes either a path or the bytes themselves, and both must give the same single
    // certificate.
    for (const source of [path, readFileSync(path)]) {
      const found = pkistore.PkiStore.importSST(source);
      expect([found.length, found.items(0).subjectFriendlyName]).toEqual([1, 'Иванов Иван']);
    }
  });
});
