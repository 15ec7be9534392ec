import { signatureDigest } from '../keys/publicKey';
import type { CertificateData } from '../x509/certificate';
import { verifySigned, type SignedPart } from '../x509/signed';

/** Answers by the signer's key. Lists of certificates are checked again and again, always with the same issuers. */
const known = new WeakMap<SignedPart, Map<string, boolean>>();

/** Whether the certificate's key signed a certificate, a revocation list or an OCSP answer. */
export function isSignedBy(part: SignedPart, signer: CertificateData): boolean {
  let answers = known.get(part);
  if (!answers) known.set(part, (answers = new Map()));
  const key = Buffer.from(signer.spki).toString('latin1');
  let answer = answers.get(key);
  if (answer === undefined) answers.set(key, (answer = check(part, signer)));
  return answer;
}

function check(part: SignedPart, signer: CertificateData): boolean {
  const { oid, parameters } = part.signatureAlgorithm;
  try {
    // With MD5 an authority's signature can be moved to another certificate.
    return signatureDigest(oid, parameters) !== 'md5' && verifySigned(part, signer.publicKey);
  } catch {
    return false;
  }
}
