import type { ParsedMessage } from '../../../../platform/mail/parseMessage';
import { storedJson } from '../../../shared/storedJson';
import type { LetterSigner } from '../../../types/mailMessage';
import type { PkiItem } from '../../../types/pkiItem';
import { describeCertificate, verdictOn } from '../../crypto/pkiItems';
import { certStore, dataBase } from '../../singletons';

export type Signers = Pick<ParsedMessage, 'signerCertificate' | 'cosignerCertificates' | 'signerIssuers'>;

/** Who has signed a letter, and whether their certificates can be trusted for that; nothing where one cannot be read. */
export async function signerOf({
  signerCertificate,
  cosignerCertificates = [],
  signerIssuers: issuers,
}: Signers): Promise<LetterSigner | undefined> {
  if (!signerCertificate) return undefined;
  const describe = async (x509: string): Promise<PkiItem> => {
    const certificate = certStore.getCertificate({ x509, issuers });
    return { ...describeCertificate(certificate, await verdictOn(certificate, 'signing')), issuers };
  };
  try {
    const signer = await describe(signerCertificate);
    if (cosignerCertificates.length === 0) return signer;
    const cosigners = await Promise.all(cosignerCertificates.map(describe));
    const isUnanswered = [signer, ...cosigners].some((one) => one.isUnanswered);
    return { ...signer, cosigners, ...(isUnanswered && { isUnanswered }) };
  } catch {
    return undefined;
  }
}

/** Keeps the signer with the letter. False when the store refuses it. */
export function saveSigner(previewId: number, signer: LetterSigner | undefined): boolean {
  if (!signer) return true;
  try {
    dataBase.messageSigningCertificateSave(previewId, storedJson(signer));
    return true;
  } catch (error) {
    console.error(`The signer of letter ${previewId} cannot be stored:`, error);
    return false;
  }
}
