/*
 * Runs one DER value through `toDer` in the encodings and wrappings a certificate file may have
 * and expects the same bytes back, then checks that damaged, foreign or overlong input ends in a
 * `BerError`.
 */
import { describe, expect, it } from 'vitest';
import { BerError } from '../asn1/ber';
import { derOctets, derSequence } from '../asn1/der';
import { toHex } from '../bytes';
import { toDer, toPem } from './pem';

describe('files of certificates', () => {
  // Array elements wrap at 256, so index 256 stores 0 and each byte value occurs. 300 bytes also
  // need a two-byte DER length.
  const der = derSequence(derOctets(new Uint8Array(300).map((_, i) => i)));
  const base64 = Buffer.from(der).toString('base64');

  // The key block holds an empty SEQUENCE, so it decodes without error and is passed over only for
  // its label.
  it.each<[string, () => Uint8Array | string]>([
    ['DER', () => der],
    ['DER with a line end behind it', () => Buffer.concat([der, Buffer.from('\r\n')])],
    ['PEM', () => toPem(der, 'CERTIFICATE')],
    [
      'PEM with texts around it',
      () => `subject=Иван\n${toPem(der, 'CERTIFICATE').replaceAll('\n', '\r\n')}\n`,
    ],
    ['PEM saved by an editor in UTF-16', () => Buffer.from(`\ufeff${toPem(der, 'CERTIFICATE')}`, 'utf16le')],
    ['PEM behind a key', () => toPem(Uint8Array.of(0x30, 0), 'PRIVATE KEY') + toPem(der, 'CERTIFICATE')],
    ['Base64 without marker lines', () => base64],
    ['Base64 in lines', () => base64.replace(/.{76}/g, '$&\r\n')],
  ])('are read as %s', (_, file) => {
    const content = file();
    const bytes = typeof content === 'string' ? Buffer.from(content) : content;
    expect(toHex(toDer(bytes, 'CERTIFICATE'))).toBe(toHex(der));
  });

  // The repeated `Proc-Type:` follows the blank line, so it counts as data and its colons fail the
  // Base64 check.
  it.each<[string, () => Uint8Array | string]>([
    ['an empty file', () => ''],
    ['a text', () => 'Договор № 1'],
    ['PEM without an end', () => toPem(der, 'CERTIFICATE').slice(0, 200)],
    ['a header without end', () => `-----BEGIN A-----\n\n${'Proc-Type:'.repeat(100_000)}-----END A-----`],
    ['another object', () => toPem(der, 'X509 CRL')],
    ['more data behind it', () => Buffer.concat([der, der])],
  ])('are refused: %s', (_, file) => {
    expect(() => toDer(Buffer.from(file()), 'CERTIFICATE')).toThrow(BerError);
  });
});
