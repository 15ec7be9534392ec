import {
  BerError,
  Tag,
  childrenOf,
  contextTag,
  constructedContextTag,
  expectTag,
  octetStringOf,
  octetsOf,
  type BerValue,
} from '../asn1/ber';
import { der, derInteger, derOctets, derSequence } from '../asn1/der';
import { NodeKeyOid } from '../keys/nodeKeys';
import type { PrivateKey } from '../keys/privateKey';
import type { CertificateData } from '../x509/certificate';
import { readAlgorithm, type AlgorithmIdentifier } from '../x509/signed';
import { encodeCertificateId, readCertificateId, type CertificateId } from './certificateId';
import { UnknownEncryption, type ContentCipher } from './contentCiphers';
import {
  agreeWithEc,
  encryptWithRsa,
  openEcAgreement,
  openOaepTransport,
  openRsaTransport,
} from './rsaAndEcRecipients';
import {
  agreeWithZode,
  isZodeTransport,
  openZodeAgreement,
  openZodeTransport,
  transportWithZode,
} from './zodeRecipients';

/** A certificate with its private key, for decryption. */
export interface KeyHolder {
  readonly certificate: CertificateData;
  readonly privateKey: PrivateKey;
}

/** One recipient's entry in an encrypted file. */
export interface Recipient {
  readonly id: CertificateId;
  /** Returns the content key. Throws if the entry was made for another key. */
  openWith(holder: KeyHolder): Uint8Array;
}

export type RecipientForm = 'keyTransport' | 'keyAgreement';

/** RFC 5652, 6.2.1: the content key, encrypted for one certificate. */
export interface KeyTransport {
  /** DER of the AlgorithmIdentifier. */
  readonly algorithm: Uint8Array;
  readonly encryptedKey: Uint8Array;
}

/** RFC 5652, 6.2.2: the content key, encrypted with a key that sender and recipient agree on. */
export interface KeyAgreement extends KeyTransport {
  /** The sender's public key, generated for this recipient: the fields of a SubjectPublicKeyInfo without its outer tag. */
  readonly sender: Uint8Array;
  readonly ukm?: Uint8Array;
}

/** A `KeyTransport` as read from a file. */
export interface ReceivedKey {
  readonly algorithm: AlgorithmIdentifier;
  readonly encryptedKey: Uint8Array;
}

export interface ReceivedAgreement extends ReceivedKey {
  readonly sender: BerValue;
  readonly ukm: Uint8Array | undefined;
}

/** Encrypts `key`, the content key, for one recipient. Returns DER of the recipient's entry. */
export function encodeRecipient(
  certificate: CertificateData,
  key: Uint8Array,
  cipher: ContentCipher,
  form: RecipientForm,
): Uint8Array {
  const { publicKey } = certificate;
  if (publicKey.algorithm === NodeKeyOid.rsa)
    return transportEntry(certificate, encryptWithRsa(publicKey, key));
  if (publicKey.algorithm === NodeKeyOid.ec) return agreementEntry(certificate, agreeWithEc(publicKey, key));
  return form === 'keyAgreement'
    ? agreementEntry(certificate, agreeWithZode(certificate, key, cipher))
    : transportEntry(certificate, transportWithZode(certificate, key, cipher));
}

const transportEntry = (
  certificate: CertificateData,
  { algorithm, encryptedKey }: KeyTransport,
): Uint8Array =>
  derSequence(derInteger(0), encodeCertificateId(certificate), algorithm, derOctets(encryptedKey));

const agreementEntry = (certificate: CertificateData, agreement: KeyAgreement): Uint8Array =>
  der(
    constructedContextTag(1),
    derInteger(3),
    der(constructedContextTag(0), der(constructedContextTag(1), agreement.sender)),
    ...(agreement.ukm ? [der(constructedContextTag(1), derOctets(agreement.ukm))] : []),
    agreement.algorithm,
    derSequence(derSequence(encodeCertificateId(certificate), derOctets(agreement.encryptedKey))),
  );

/** High enough for a whole company directory. Encryption and decryption share it, so that every file made here opens. */
export const MOST_RECIPIENTS = 100_000;

/** Reads the recipients of an encrypted file. Skips entries that need no certificate (passwords, shared keys). */
export const readRecipientInfos = (infos: BerValue): Recipient[] =>
  childrenOf(expectTag(infos, Tag.set), MOST_RECIPIENTS).flatMap((info) => {
    if (info.tag === Tag.sequence) return [readTransport(info)];
    return info.tag === constructedContextTag(1) ? readAgreement(info) : [];
  });

function readTransport(info: BerValue): Recipient {
  const [, id, algorithm, encryptedKey] = childrenOf(info);
  if (!id) throw new BerError('A recipient without a name');
  return {
    id: readCertificateId(id),
    openWith(holder) {
      const received = {
        algorithm: readAlgorithm(algorithm),
        encryptedKey: octetStringOf(encryptedKey),
      };
      const { oid } = received.algorithm;
      if (oid === NodeKeyOid.rsa) return openRsaTransport(holder, received);
      if (oid === NodeKeyOid.rsaOaep) return openOaepTransport(holder, received);
      if (isZodeTransport(oid)) return openZodeTransport(holder, received);
      throw new UnknownEncryption(oid);
    },
  };
}

/** Reads a KeyAgreeRecipientInfo (RFC 5652, 6.2.2). It has several recipients if the sender made one key pair for all of them. */
function readAgreement(info: BerValue): Recipient[] {
  const fields = childrenOf(info);
  const wrappedUkm =
    fields[2]?.tag === constructedContextTag(1) ? childrenOf(fields.splice(2, 1)[0]!)[0] : undefined;
  const [, originator, algorithm, entries] = fields;
  return childrenOf(expectTag(entries, Tag.sequence), MOST_RECIPIENTS).map((entry) => {
    const [id, encryptedKey] = childrenOf(expectTag(entry, Tag.sequence));
    if (!id) throw new BerError('A recipient without a name');
    // With the tag [0], the id is a SEQUENCE that begins with the key identifier.
    const keyId = id.tag === constructedContextTag(0) ? childrenOf(id)[0] : undefined;
    return {
      id: readCertificateId(keyId ? { ...keyId, tag: contextTag(0) } : id),
      openWith(holder) {
        const received = {
          algorithm: readAlgorithm(algorithm),
          encryptedKey: octetStringOf(encryptedKey),
          sender: expectTag(
            childrenOf(expectTag(originator, constructedContextTag(0)))[0],
            constructedContextTag(1),
          ),
          ukm: wrappedUkm && octetsOf(wrappedUkm),
        };
        return holder.privateKey.kind === 'zode'
          ? openZodeAgreement(holder, received)
          : openEcAgreement(holder, received);
      },
    };
  });
}
