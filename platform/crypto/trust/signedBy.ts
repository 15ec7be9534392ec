import { signatureDigest } from '../keys/publicKey';
import type { CertificateData } from '../x509/certificate';
import { verifySigned, type SignedPart } from '../x509/signed';

/** Results of `isSignedBy`, by the signer's public key. The same lists and certificates are checked again and again. */
const cache = new WeakMap<SignedPart, Map<string, boolean>>();

/** Whether the certificate's key signed a certificate, a revocation list or an OCSP answer. */
export function isSignedBy(part: SignedPart, signer: CertificateData): boolean {
  let answers = cache.get(part);
  if (!answers) cache.set(part, (answers = new Map()));
  const key = Buffer.from(signer.spki).toString('latin1');
  let answer = answers.get(key);
  if (answer === undefined) answers.set(key, (answer = check(part, signer)));
  return answer;
}

function check(part: SignedPart, signer: CertificateData): boolean {
  const { oid, parameters } = part.signatureAlgorithm;
  try {
    // MD5 is refused: a CA's signature could be moved to a forged certificate with the same hash.
    return signatureDigest(oid, parameters) !== 'md5' && verifySigned(part, signer.publicKey);
  } catch {
    return false;
  }
}
