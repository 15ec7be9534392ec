/*
 * Builds signatures that are altered, incomplete or borrowed, encodes them as files and reads them
 * back, so that verification works from the same bytes as a receiver. One valid signature is
 * changed byte by byte, while others are assembled by hand around a genuine signature value, so
 * that the attributes decide the outcome. The last two tests set two certificates with equal
 * issuer and number against each other, and present signed attributes as content. Results are
 * compared by reason, since a refusal on the wrong ground could hide a check that no longer works.
 */
import { describe, expect, it } from 'vitest';
import { hashBytes } from '../algorithms/hash';
import { childrenOf, constructedContextTag, readBer } from '../asn1/ber';
import { der, derInteger, derOctets, derOid, derSequence, derSetOf, derTime } from '../asn1/der';
import { parsePkcs8, signWith } from '../keys/privateKey';
import { TestAuthority, testWorld, type Holder } from '../test/openssl';
import { parseCertificate, type CertificateData } from '../x509/certificate';
import { encodeCertificateId } from './certificateId';
import { encodeAttribute } from './evidence';
import { addSigner, sign, type SignRequest } from './sign';
import { DATA, encodeSignedData, readSignedData } from './signedData';
import { AttributeOid, readSignerInfo } from './signerInfo';
import { digestAlgorithmOf, signingCertificateValue } from './signingCertificate';
import { findSignerCertificate, verifySigner } from './verifySigner';

const world = testWorld();
const text = Buffer.from('Заплатить 100 рублей');
/**
 * The intersection rules out an undefined `content`, which `signAttributes` hands on to
 * `addSigner`.
 */
const requestOf = (holder: Holder): SignRequest & { content: object } => ({
  certificate: parseCertificate(holder.certificate),
  privateKey: parsePkcs8(holder.key),
  content: { kind: 'bytes', bytes: text },
});
const ivan = requestOf(world.ivan);

/** Reads the file as its receiver does, and checks its first signer. */
function receive(file: Uint8Array, certificate = ivan.certificate) {
  // The signer is checked against the certificate passed in, Ivan's by default, and not against
  // one looked up in the file.
  const signedData = readSignedData(file);
  return verifySigner({ signedData, signer: signedData.signers[0]!, certificate });
}

/** Returns the outcome as one word, "unreadable" if the file is no longer a signature. */
function reasonOf(file: Uint8Array): string {
  try {
    const check = receive(file);
    return check.state === 'broken' ? check.reason : check.state;
  } catch {
    return 'unreadable';
  }
}

/**
 * This digest belongs to `text`, the content of `ivan`. Together with `contentType` it forms the
 * smallest set of attributes that is accepted.
 */
const messageDigest = encodeAttribute(AttributeOid.messageDigest, derOctets(hashBytes('zode256', text)));
const contentType = encodeAttribute(AttributeOid.contentType, derOid(DATA));

/** A signature by Ivan's own key over just these attributes. */
function signAttributes(...attributes: Uint8Array[]): Uint8Array {
  // The signature covers the attributes encoded as a SET, while the file stores the same body
  // under the tag [0]. That is why `set` is signed whole, but only its body goes into the signer.
  const set = derSetOf(attributes);
  const signer = derSequence(
    derInteger(1),
    encodeCertificateId(ivan.certificate),
    digestAlgorithmOf('zode256'),
    der(constructedContextTag(0), readBer(set).body),
    derSequence(derOid('1.2.643.7.1.1.1.1')),
    derOctets(signWith(ivan.privateKey, set)),
  );
  return encodeSignedData(addSigner(ivan, ivan.content, readSignerInfo(readBer(signer))), 'DER');
}

describe('a forged signature', () => {
  it('is refused when one byte of content, attributes or signature changes', () => {
    const file = encodeSignedData(sign(ivan), 'DER');
    // The unchanged file has to be valid first, or the refusals below would prove nothing.
    expect(receive(file)).toEqual({ state: 'valid' });
    const { signers } = readSignedData(file);
    const [signer] = signers;
    // Only the body is searched for, because the file holds it under another outer tag than the
    // bytes that were signed.
    const attributes = readBer(signer!.signedBytes!).body;
    const parts = [
      { part: text, reasons: ['contentChanged'] },
      { part: signer!.signature, reasons: ['signatureWrong'] },
      // A changed byte can alter a name, a date or a digest here, or break the structure.
      { part: attributes, reasons: ['signatureWrong', 'attributesWrong', 'otherCertificate', 'unreadable'] },
    ];
    for (const { part, reasons } of parts) {
      const at = Buffer.from(file).indexOf(part);
      // Guards against -1, the result for a part that is not found. Position 0 is impossible too,
      // as the file begins with its outer header.
      expect(at).toBeGreaterThan(0);
      for (let i = at; i < at + part.length; i++) {
        // Each round starts from a fresh copy, so exactly one byte differs. The content alone
        // gives 35 files, as its Cyrillic letters take two bytes each.
        const forged = Uint8Array.from(file);
        // Flips the lowest bit. In the attributes this can turn the tag 0x30 of a SEQUENCE into
        // 0x31, that of a SET, which is why "unreadable" is allowed there.
        forged[i]! ^= 1;
        expect(reasons).toContain(reasonOf(forged));
      }
    }
  });

  it.each([
    ['is accepted with exactly the needed attributes', [contentType, messageDigest], 'valid'],
    ['without a content type', [messageDigest], 'attributesWrong'],
    ['with two content types', [contentType, contentType, messageDigest], 'attributesWrong'],
    ['without a digest', [contentType], 'attributesWrong'],
    ['with two digests', [contentType, messageDigest, messageDigest], 'attributesWrong'],
    [
      'with two values of the digest',
      [
        contentType,
        encodeAttribute(AttributeOid.messageDigest, derOctets(hashBytes('zode256', text)), derOctets(text)),
      ],
      'attributesWrong',
    ],
    [
      'with another content type',
      [encodeAttribute(AttributeOid.contentType, derOid('1.2.840.113549.1.9.16.1.4')), messageDigest],
      'attributesWrong',
    ],
    [
      'with two signing times',
      [
        contentType,
        messageDigest,
        ...[1, 2].map((n) => encodeAttribute(AttributeOid.signingTime, derTime(new Date(n * 1e12)))),
      ],
      'attributesWrong',
    ],
    [
      'with the certificate attribute of somebody else',
      [
        contentType,
        messageDigest,
        encodeAttribute(
          AttributeOid.signingCertificateV2,
          signingCertificateValue(parseCertificate(world.anna512.certificate), 'sha256'),
        ),
      ],
      'otherCertificate',
    ],
  ])('is told by its attributes: %s', (_, attributes, outcome) => {
    // The signature value is correct in every row, because `signAttributes` signs whatever it is
    // given. A refusal therefore comes from the rules for attributes.
    expect(reasonOf(signAttributes(...attributes))).toBe(outcome);
  });

  it('does not pass for that of a person whose certificate has the same issuer and number', () => {
    const genuine = ivan.certificate;
    const authority = new TestAuthority({ subject: '/CN=Выпускающий УЦ/O=Проверка/C=RU' });
    let impostor: SignRequest;
    // Issues certificates until one has Ivan's serial number, so the loop depends on the new
    // authority arriving at that number.
    do impostor = requestOf(authority.issue({ subject: '/CN=Иванов Иван' }));
    while (impostor.certificate.serial !== genuine.serial);
    expect(impostor.certificate.issuerName).toBe(genuine.issuerName);

    for (const withoutAttributes of [false, true]) {
      const forged = sign({ ...impostor, withoutAttributes });
      // The genuine certificate stands first in the file.
      const certificateField = der(constructedContextTag(0), genuine.der, impostor.certificate.der);
      const file = readSignedData(encodeSignedData({ ...forged, certificateField }, 'DER'));
      const [signer] = file.signers;
      const check = (certificate: CertificateData) =>
        verifySigner({ signedData: file, signer: signer!, certificate });
      // With attributes, the signed reference to the impostor's certificate gives the mismatch
      // away. Without them, only the signature itself can, as it does not fit the genuine key.
      expect(check(genuine)).toEqual({
        state: 'broken',
        reason: withoutAttributes ? 'signatureWrong' : 'otherCertificate',
      });
      const shown = findSignerCertificate(file, signer!);
      // The genuine certificate comes first and has the same issuer and number, so the lookup must
      // use more than these two. Without attributes, the choice is left open.
      if (!withoutAttributes) expect(shown?.thumbprint).toBe(impostor.certificate.thumbprint);
    }
  });

  it('is not made of the signed attributes of another signature', () => {
    const { signers } = sign(ivan);
    const signed = signers[0]!.signedBytes;
    // Drops the field [0], so the signer claims to have no signed attributes. Its signature then
    // counts as made directly over the content.
    const fields = childrenOf(readBer(signers[0]!.raw)).filter(({ tag }) => tag !== constructedContextTag(0));
    const signer = readSignerInfo(readBer(derSequence(...fields.map(({ raw }) => raw))));
    const content = { kind: 'bytes', bytes: signed! } as const;
    // The content is exactly what Ivan signed, so the signature value fits it. The refusal has to
    // come from recognizing attributes in the place of content.
    expect(reasonOf(encodeSignedData(addSigner(ivan, content, signer), 'DER'))).toBe('attributesWrong');
  });
});
