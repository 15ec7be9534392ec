import { storedJson } from '../../../shared/storedJson';
import type { PkiItem } from '../../../types/pkiItem';
import { certStore, dataBase } from '../../singletons';

/** Who has signed a letter, and whether his certificate can be trusted; nothing for a text that is no certificate. */
export const signerOf = (certificate: string): Promise<PkiItem | undefined> =>
  certStore.pemToCertInfo(certificate, true);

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
