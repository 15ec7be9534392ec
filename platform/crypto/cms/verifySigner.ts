import { hashNameByOid, type HashName } from '../algorithms/hash';
import { Tag, childrenOf, oidOf, readBer, readWhole, octetsOf, type BerValue } from '../asn1/ber';
import { reencodeAsDer } from '../asn1/der';
import { equalBytes } from '../bytes';
import { NodeKeyOid } from '../keys/nodeKeys';
import { createVerifier, verifyDigestWith, type SignatureAlgorithm } from '../keys/publicKey';
import { signatureScheme } from '../keys/signatureScheme';
import type { CertificateData } from '../x509/certificate';
import { MAX_CANDIDATES, matchesCertificate } from './certificateId';
import { digestContent, type Content } from './content';
import { carriedCertificates } from './evidence';
import { DATA, type SignedData } from './signedData';
import { AttributeOid, attributesOf, valuesOf, type SignerInfo } from './signerInfo';
import { isSigningCertificate } from './signingCertificate';

export type BrokenReason =
  /** The signer names another certificate than the given one, by serial number or by the hash in a signed attribute. */
  | 'otherCertificate'
  /** Signed attributes are missing, duplicate or contradictory. */
  | 'attributesWrong'
  | 'contentChanged'
  | 'signatureWrong'
  | 'algorithmUnknown';

export type SignerCheck =
  | { readonly state: 'valid' }
  | { readonly state: 'broken'; readonly reason: BrokenReason }
  /** A detached signature whose content was not given. */
  | { readonly state: 'noContent' };

export interface VerifyRequest {
  readonly signedData: Pick<SignedData, 'contentType' | 'content'>;
  readonly signer: SignerInfo;
  /** The signature is checked only with the key of this certificate. Pass the one whose chain the user will see. */
  readonly certificate: CertificateData;
  /** Needed for a detached signature; an attached one is checked against its own content. */
  readonly content?: Content;
}

const broken = (reason: BrokenReason): SignerCheck => ({ state: 'broken', reason });

/** Checks only the signature. Whether its certificate is trusted depends on the certificate chain. */
export function verifySigner({ signedData, signer, certificate, ...given }: VerifyRequest): SignerCheck {
  const content = signedData.content ?? given.content;
  const hash = hashNameByOid(signer.digestAlgorithm);
  const scheme = signatureScheme(signingAlgorithm(signer));
  // MD5 counts as unknown, like unsupported algorithms: two documents with the same MD5 hash can be made within seconds.
  if (!hash || hash === 'md5' || !scheme || ('digest' in scheme && scheme.digest !== hash)) {
    const digest = onlyValue(signer, AttributeOid.messageDigest);
    const isChanged = digest && hash && content && !isDigestOf(digest, content, hash);
    return broken(isChanged ? 'contentChanged' : 'algorithmUnknown');
  }
  if (!matchesCertificate(signer, certificate) || !isMeant(signer, certificate))
    return broken('otherCertificate');

  if (!signer.signedAttributes) {
    if (signedData.contentType !== DATA) return broken('attributesWrong');
    if (!content) return { state: 'noContent' };
    let small: Uint8Array | undefined;
    const { publicKey } = certificate;
    // `isMadeWithKeyOf` can check a digest only on the common curves. For other curves, `node:crypto` needs the data itself.
    const needsData =
      scheme.kind === 'ecdsa' && publicKey.algorithm === NodeKeyOid.ec && content.kind !== 'digest';
    const verifier = needsData ? createVerifier(publicKey, signingAlgorithm(signer)) : undefined;
    const digest = digestContent(content, hash, (piece, at) => {
      small = at === 0 ? piece.slice() : undefined;
      verifier?.update(piece);
    });
    if (small && isAttributeSet(small)) return broken('attributesWrong');
    const isMade =
      isMadeWithKeyOf(signer, certificate, digest) ||
      (verifier !== undefined && succeeds(() => verifier.verify(signer.signature)));
    return isMade ? { state: 'valid' } : broken('signatureWrong');
  }

  const type = onlyValue(signer, AttributeOid.contentType);
  const digest = onlyValue(signer, AttributeOid.messageDigest);
  const times = attributesOf(signer.signedAttributes, AttributeOid.signingTime);
  if (type?.tag !== Tag.oid || oidOf(type) !== signedData.contentType || !digest || times.length > 1) {
    return broken('attributesWrong');
  }
  if (!isMadeWithKeyOf(signer, certificate)) return broken('signatureWrong');
  if (!content) return { state: 'noContent' };
  return isDigestOf(digest, content, hash) ? { state: 'valid' } : broken('contentChanged');
}

const isDigestOf = (digest: BerValue, content: Content, hash: HashName): boolean =>
  equalBytes(octetsOf(digest), digestContent(content, hash));

/** Whether the signing-certificate attribute allows this certificate: true without the attribute, false if it is malformed. */
const isMeant = (signer: SignerInfo, certificate: CertificateData): boolean =>
  succeeds(() => isSigningCertificate(signer, certificate) !== false);

/** Whether the certificate's key has signed the attributes or, if there are none, `digest` (of the content). */
export function isMadeWithKeyOf(
  signer: SignerInfo,
  { publicKey }: CertificateData,
  digest?: Uint8Array,
): boolean {
  const algorithm = signingAlgorithm(signer);
  const { signedBytes, signature } = signer;
  if (!signedBytes) {
    return !!digest && succeeds(() => verifyDigestWith(publicKey, algorithm, digest, signature));
  }
  const covers = (bytes: Uint8Array): boolean => {
    const verifier = createVerifier(publicKey, algorithm);
    verifier.update(bytes);
    return verifier.verify(signature);
  };
  // Some programs sign the DER form of the attributes but store them in another form.
  return succeeds(() => covers(signedBytes)) || succeeds(() => covers(reencodeAsDer(readBer(signedBytes))));
}

const signingAlgorithm = ({ signatureAlgorithm, digestAlgorithm }: SignerInfo): SignatureAlgorithm => ({
  ...signatureAlgorithm,
  digest: hashNameByOid(digestAlgorithm),
});

/** Returns false if `check` throws: a malformed signature, or one whose algorithm does not fit the key, is simply wrong. */
function succeeds(check: () => boolean): boolean {
  try {
    return check();
  } catch {
    return false;
  }
}

/** Returns the value of a signed attribute. Undefined unless there is exactly one such attribute with one value. */
function onlyValue(signer: SignerInfo, oid: string): BerValue | undefined {
  const [attribute, second] = attributesOf(signer.signedAttributes, oid);
  const [value, another] = attribute && !second ? valuesOf(attribute) : [];
  return another ? undefined : value;
}

/**
 * Whether the content is an encoded set of signed attributes. An attacker could cut these out of a real signature, which covers
 * only them, and pass them off as a document that the person signed.
 */
function isAttributeSet(content: Uint8Array): boolean {
  if (content[0] !== Tag.set) return false;
  return succeeds(() =>
    childrenOf(readWhole(content, Tag.set)).some((attribute) => {
      const [oid] = childrenOf(attribute);
      return oid !== undefined && oidOf(oid) === AttributeOid.messageDigest;
    }),
  );
}

/**
 * Finds the certificate that the signer names, among those in the file and `others`. If several fit, prefers one that made the
 * signature. The caller must still check the signature.
 */
export function findSignerCertificate(
  signedData: Pick<SignedData, 'certificates'>,
  signer: SignerInfo,
  others: readonly CertificateData[] = [],
): CertificateData | undefined {
  const named = [...carriedCertificates(signedData, signer), ...others].filter((certificate) =>
    matchesCertificate(signer, certificate),
  );
  if (named.length < 2) return named[0];
  // A key identifier fits all certificates of one key, also renewed ones. Prefer the latest that existed at signing time.
  const { signingTime = new Date() } = signer;
  const isLater = ({ notBefore }: CertificateData): number => (notBefore <= signingTime ? 0 : 1);
  // Anybody can enclose certificates with a copied issuer and serial number, so prefer one whose hash and key fit too.
  const meant = named
    .filter((certificate) => isMeant(signer, certificate))
    .slice(0, MAX_CANDIDATES)
    .sort((a, b) => isLater(a) - isLater(b) || b.notAfter.getTime() - a.notAfter.getTime());
  return meant.find((certificate) => isMadeWithKeyOf(signer, certificate)) ?? meant[0] ?? named[0];
}
