/*
 * Builds and checks the attribute by which a signature names its own certificate. Both directions
 * rest on a hash of the whole certificate, with issuer and serial number as an addition. One
 * shared routine checks the older attribute, which implies SHA-1, and the newer one, which can
 * name its hash.
 */
import { hashBytes, hashNameByOid, hashOid, type HashName } from '../algorithms/hash';
import {
  BerError,
  Tag,
  childrenOf,
  constructedContextTag,
  expectTag,
  octetStringOf,
  readWhole,
  type BerValue,
} from '../asn1/ber';
import { der, derNull, derOctets, derOid, derSequence } from '../asn1/der';
import { equalBytes } from '../bytes';
import { serialText, type CertificateData } from '../x509/certificate';
import { sameName } from '../x509/names';
import { readAlgorithm } from '../x509/signed';
import { AttributeOid, attributesOf, valuesOf, type SignerInfo } from './signerInfo';

/** Returns the AlgorithmIdentifier of a hash. The parameters are NULL for ZODE hashes and absent for others (RFC 5754, 2). */
export const digestAlgorithmOf = (hash: HashName): Uint8Array =>
  derSequence(derOid(hashOid(hash)), ...(hash.startsWith('zode') ? [derNull()] : []));

/** RFC 5035, 4: binds the signature to one certificate by its hash. Issuer and serial number alone could be copied. */
export function signingCertificateValue(certificate: CertificateData, hash: HashName): Uint8Array {
  // The issuer is a list of general names with one entry, where the tag [4] marks a directory
  // name. `isIssuerSerial` expects the same shape.
  const issuer = derSequence(der(constructedContextTag(4), certificate.issuer));
  const id = derSequence(
    // SHA-256 is the default, and DER omits default values.
    ...(hash === 'sha256' ? [] : [digestAlgorithmOf(hash)]),
    derOctets(hashBytes(hash, certificate.der)),
    derSequence(issuer, der(Tag.integer, certificate.serialBytes)),
  );
  return derSequence(derSequence(id));
}

/** Whether the signer's signing-certificate attribute names this certificate. Undefined if there is no such attribute. */
export function isSigningCertificate(signer: SignerInfo, certificate: CertificateData): boolean | undefined {
  // Gives undefined for a missing attribute, and false for a repeated one or one with several
  // values. Of the certificates listed in it, only the first counts.
  const names = (oid: string, hashOfId: (fields: BerValue[]) => HashName): boolean | undefined => {
    const [attribute, second] = attributesOf(signer.signedAttributes, oid);
    if (!attribute) return undefined;
    const [value, another] = valuesOf(attribute);
    if (second || another) return false;
    const [ids] = childrenOf(expectTag(value, Tag.sequence));
    const [first] = childrenOf(expectTag(ids, Tag.sequence));
    const fields = childrenOf(expectTag(first, Tag.sequence));
    // This must come before `fields` is taken apart: for the newer attribute it removes the
    // optional algorithm, so that the digest is first in both forms.
    const hash = hashOfId(fields);
    const [digest, issuerSerial] = fields;
    return (
      equalBytes(octetStringOf(digest), hashBytes(hash, certificate.der)) &&
      (!issuerSerial || isIssuerSerial(issuerSerial, certificate))
    );
  };
  const answers = [
    names(AttributeOid.signingCertificate, () => 'sha1'),
    names(AttributeOid.signingCertificateV2, (fields) => {
      const algorithm = fields[0]?.tag === Tag.sequence ? fields.shift() : undefined;
      const hash = algorithm ? hashNameByOid(readAlgorithm(algorithm).oid) : 'sha256';
      if (!hash) throw new BerError('An unknown hash in the signing-certificate attribute');
      return hash;
    }),
  ].filter((answer) => answer !== undefined);
  // If both attributes are there, both must match: [true, false] gives false.
  return answers.length === 0 ? undefined : answers.every(Boolean);
}

/**
 * Holds only if the first general name is a directory name that matches the issuer. Later names
 * are not looked at.
 */
function isIssuerSerial(value: BerValue, certificate: CertificateData): boolean {
  const [names, serial] = childrenOf(value);
  const [issuer] = childrenOf(expectTag(names, Tag.sequence));
  return (
    serialText(expectTag(serial, Tag.integer).body) === certificate.serial &&
    issuer?.tag === constructedContextTag(4) &&
    sameName(readWhole(issuer.body, Tag.sequence).raw, certificate.issuer)
  );
}
