import type { ParsedMessage } from '../../../../platform/mail/parseMessage';
import { storedJson } from '../../../shared/storedJson';
import type { PkiItem } from '../../../types/pkiItem';
import { describeCertificate, verdictOn } from '../../crypto/pkiItems';
import { certStore, dataBase } from '../../singletons';

/** Who has signed a letter, and whether his certificate can be trusted for that; nothing where none can be read. */
export async function signerOf({
  signerCertificate: x509,
  signerIssuers: issuers,
}: Pick<ParsedMessage, 'signerCertificate' | 'signerIssuers'>): Promise<PkiItem | undefined> {
  if (!x509) return undefined;
  try {
    const certificate = certStore.getCertificate({ x509, issuers });
    return { ...describeCertificate(certificate, await verdictOn(certificate, 'signing')), issuers };
  } catch {
    return undefined;
  }
}

/** Keeps the signer with the letter. False when the store refuses it. */
export function saveSigner(previewId: number, signer: PkiItem | undefined): boolean {
  if (!signer) return true;
  try {
    dataBase.messageSigningCertificateSave(previewId, storedJson(signer));
    return true;
  } catch (error) {
    console.error(`The signer of letter ${previewId} cannot be stored:`, error);
    return false;
  }
}
