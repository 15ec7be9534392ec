import { createHash } from 'node:crypto';
import type { ParsedMessage } from '../../../../platform/mail/parseMessage';
import { doubtedSigner, signersOf } from '../../../shared/mail/letterVerdict';
import { storedJson } from '../../../shared/storedJson';
import type { LetterSigner } from '../../../types/mailMessage';
import type { PkiItem } from '../../../types/pkiItem';
import { describeCertificate, verdictOn } from '../../crypto/pkiItems';
import { certStore, dataBase } from '../../singletons';

export type Signers = Pick<ParsedMessage, 'signerCertificate' | 'cosignerCertificates' | 'signerIssuers'>;

export function storedSigner(previewId: number): LetterSigner | undefined {
  const [stored] = dataBase.getSigners([previewId]);
  return stored && (JSON.parse(stored.signerCert) as LetterSigner);
}

/**
 * Returns the signers of a letter and whether their certificates are trusted; undefined if the letter is unsigned or a
 * certificate cannot be read. `before` is the result of an earlier check: a certificate that was valid then does not become
 * invalid by expiring.
 */
export async function signerOf(
  { signerCertificate, cosignerCertificates = [], signerIssuers: issuers }: Signers,
  before?: LetterSigner,
): Promise<LetterSigner | undefined> {
  if (!signerCertificate) return undefined;
  const wereValid = signersOf(before).flatMap(
    ({ status, wasValid, hash }) => ((status || wasValid) && hash) || [],
  );
  const describe = async (x509: string): Promise<PkiItem> => {
    const certificate = certStore.getCertificate({ x509, issuers });
    const wasValid = wereValid.includes(certificate.thumbprint);
    const verdict = await verdictOn(certificate, 'signing', wasValid);
    return { ...describeCertificate(certificate, verdict), issuers };
  };
  try {
    const issuersMark = createHash('sha1')
      .update((issuers ?? []).join())
      .digest('base64');
    const signer: LetterSigner = { ...(await describe(signerCertificate)), issuersMark };
    if (cosignerCertificates.length === 0) return signer;
    const cosigners = await Promise.all(cosignerCertificates.map(describe));
    const isUnanswered = [signer, ...cosigners].some((one) => one.isUnanswered);
    return { ...signer, cosigners, ...(isUnanswered && { isUnanswered }) };
  } catch {
    return undefined;
  }
}

/** Whether the new verdict is worse than the stored one only because a CA cannot be reached: then the stored one is kept. */
function isSilentOnly(previewId: number, signer: LetterSigner): boolean {
  if (!signer.isUnanswered || !doubtedSigner(signer)?.isUnproven) return false;
  const known = storedSigner(previewId);
  return known !== undefined && !doubtedSigner(known);
}

/** Stores the signer with the letter, for lists and the next check. Returns false if that fails. */
export function saveSigner(previewId: number, signer: LetterSigner | undefined): boolean {
  if (!signer) return true;
  try {
    if (isSilentOnly(previewId, signer)) return true;
    dataBase.messageSigningCertificateSave(previewId, storedJson(signer));
    return true;
  } catch (error) {
    console.error(`The signer of letter ${previewId} cannot be stored:`, error);
    return false;
  }
}
