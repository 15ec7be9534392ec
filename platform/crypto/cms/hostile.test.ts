/*
 * Feeds malformed, oversized and repetitive input to the readers of signed and enveloped data, and
 * expects an error or a bounded amount of work. `readSignature` takes a file through parsing,
 * unsigned attributes, certificate lookup and verification, so a failure in any of these steps
 * surfaces. Small inputs are written as hex, while the large ones replace single fields of a
 * genuine signature. No test measures time itself.
 */
import { describe, expect, it, vi } from 'vitest';
import { generatePrivateKey } from '../algorithms/zodeSignature';
import { BerError, Tag, childrenOf, readBer } from '../asn1/ber';
import { der, derBits, derSequence } from '../asn1/der';
import { fromHex } from '../bytes';
import { parsePkcs8, publicKeyOfPrivate, type PrivateKey } from '../keys/privateKey';
import * as publicKeys from '../keys/publicKey';
import { openssl, testWorld } from '../test/openssl';
import { parseCertificate } from '../x509/certificate';
import { cadesLevel, stampsOf } from './cades';
import { readRecipients } from './envelopedData';
import { encodeAttribute, evidenceOf } from './evidence';
import { sign } from './sign';
import { encodeSignedData, readSignedData } from './signedData';
import { AttributeOid } from './signerInfo';
import { findSignerCertificate, verifySigner } from './verifySigner';

const { ivan } = testWorld();
const certificate = parseCertificate(ivan.certificate);
const privateKey = parsePkcs8(ivan.key);
const text = Buffer.from('Договор');

function readSignature(file: Uint8Array): string {
  const signedData = readSignedData(file);
  const outcomes = signedData.signers.map((signer) => {
    // The results are dropped: the calls are made only to see whether reading the unsigned
    // attributes throws.
    void [cadesLevel(signer), evidenceOf(signer), stampsOf(signer, 'archive')];
    // Falls back to Ivan's certificate, so that `verifySigner` runs even if the file has none for
    // this signer.
    const found = findSignerCertificate(signedData, signer) ?? certificate;
    return verifySigner({ signedData, signer, certificate: found }).state;
  });
  return outcomes.join();
}

/**
 * Tag 06, length 09 and nine bytes of the identifier. This and the next constant differ only in
 * the last byte, 02 against 03.
 */
const SIGNED = '06092a864886f70d010702';
const ENVELOPED = '06092a864886f70d010703';

describe('a hostile file', () => {
  // In the hex, `80` after a constructed tag leaves the length open until `0000`, and `84`
  // announces four length bytes: `048480000000` claims 0x80000000, or 2,147,483,648 bytes. The
  // repeated `2480` opens a million nested strings, which unlimited recursion would not survive.
  it.each([
    ['nothing', ''],
    ['2 GB claimed in 20 bytes', `3084800000${SIGNED}a084`],
    [
      '2 GB of content claimed in a small file',
      `3080${SIGNED}a080308002010131003080${'06092a864886f70d010701'}a080048480000000`,
    ],
    [
      'nesting without end',
      `3080${SIGNED}a0803080020101310030800609${'2a864886f70d010701'}a080${'2480'.repeat(1_000_000)}`,
    ],
    ['a length of six bytes', `3086ffffffffffff${SIGNED}`],
    ['an encrypted file without recipients and content', `3080${ENVELOPED}a080308002010031000000`],
    [
      'a content that reaches beyond its frame',
      `3080${SIGNED}a08030800201013100300f06092a864886f70d010701a0020405${'3100'}${'00'.repeat(20)}`,
    ],
    [
      'a content of another kind',
      `3080${SIGNED}a08030800201013100300f06092a864886f70d010701a0020500310000000000`,
    ],
    ['text', Buffer.from('-----BEGIN CMS-----\n!!!\n-----END CMS-----').toString('hex')],
    ['Base64 of nothing but space', Buffer.from(`MIIB${'\n'.repeat(3_000_000)}AAAA`).toString('hex')],
  ])('ends in an error within a moment: %s', (_, hex) => {
    const file = fromHex(hex);
    // Both readers get every input, whichever it was written for. `readEnvelope` refuses signed
    // data once it has read the type, if not sooner.
    expect(() => readSignature(file)).toThrow();
    expect(() => readRecipients(file)).toThrow();
  });

  it('full of certificates that bear the name of the signer is not tried with all of them', () => {
    const { anna512 } = testWorld();
    const holder = ['-signer', anna512.certificateFile, '-inkey', anna512.keyFile];
    const signed = readSignedData(openssl(['cms', '-sign', ...holder, '-outform', 'DER'], { input: text }));
    const anna = parseCertificate(anna512.certificate);
    const { curve } = parsePkcs8(anna512.key) as Extract<PrivateKey, { kind: 'zode' }>;
    const { spki } = publicKeyOfPrivate({ kind: 'zode', curve, value: generatePrivateKey(curve) });
    const point = (bytes: Uint8Array) => bytes.subarray(-128);
    const decoy = Buffer.from(anna.der);
    // Puts a foreign public key over Anna's. Both have the same length, so the lengths in the
    // certificate stay correct, and its name and number stay hers.
    decoy.set(point(spki), decoy.indexOf(point(anna.spki)));
    const decoys = Array.from({ length: 1000 }, (_, i) => {
      const copy = Uint8Array.from(decoy);
      // Makes each copy unique, so that a cache keyed by the bytes cannot merge them: number 300
      // ends in 1 and 44.
      copy.set([i >> 8, i & 0xff], copy.length - 2);
      return copy;
    });
    const file = encodeSignedData({ ...signed, certificateField: der(0xa0, ...decoys) }, 'DER');
    const trying = vi.spyOn(publicKeys, 'createVerifier');
    expect(readSignature(file)).toBe('broken');
    // The spy still calls the real function. Fewer than 100 calls for 1000 candidates show that
    // the lookup stops early.
    expect(trying.mock.calls.length).toBeLessThan(100);
    trying.mockRestore();
  });

  it('of millions of empty values uses up neither time nor memory', () => {
    // Pairs of a NULL tag and a zero length: 20,000,000 bytes hold 10,000,000 values.
    const empty = new Uint8Array(20_000_000).map((_, i) => (i % 2 === 0 ? Tag.null : 0));
    const signed = sign({ certificate, privateKey, content: { kind: 'bytes', bytes: text } });
    const [signer] = signed.signers;
    const unsigned = der(0xa1, encodeAttribute(AttributeOid.certificateValues, der(Tag.sequence, empty)));
    const raw = derSequence(...childrenOf(readBer(signer!.raw)).map((field) => field.raw), unsigned);
    for (const changed of [
      { certificateField: der(0xa0, empty) },
      { certificateField: der(0xa0, derSequence(derSequence(empty), derSequence(), derBits(text))) },
      { signers: [{ ...signer!, raw: derSequence(empty) }] },
    ]) {
      const file = encodeSignedData({ ...signed, ...changed }, 'DER');
      // Certificates are parsed directly here, because `readable` in evidence.ts swallows the
      // errors of malformed ones.
      const readAll = () => [readSignature(file), ...readSignedData(file).certificates.map(parseCertificate)];
      // Asking for `BerError` excludes a stack overflow or a failed allocation, which would throw
      // another kind of error.
      expect(readAll).toThrow(BerError);
    }
    // Anybody can add unsigned attributes, so oversized ones are ignored.
    const file = encodeSignedData({ ...signed, signers: [{ ...signer!, raw }] }, 'DER');
    // `entriesIn` turns an unreadable list into an empty one, so the signature keeps its own
    // outcome.
    expect(readSignature(file)).toBe('valid');
  });
});
