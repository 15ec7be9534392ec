import { storedJson } from '../../../shared/storedJson';
import { certStore, dataBase } from '../../singletons';

/**
 * Keeps with the letter who has signed it, and whether his certificate can be trusted. Nothing is kept of a text that is no
 * certificate. False when the store refuses it.
 */
export async function saveSignerCert(previewId: number, certificate: string): Promise<boolean> {
  const item = await certStore.pemToCertInfo(certificate, true);
  if (!item) return true;
  try {
    dataBase.messageSigningCertificateSave(
      previewId,
      storedJson({ ...item, x509: item.x509 || certificate }),
    );
    return true;
  } catch (error) {
    console.error(`The signer of letter ${previewId} cannot be stored:`, error);
    return false;
  }
}
