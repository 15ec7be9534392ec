import { CertStore } from './crypto/certStore/CertStore';
import { convertCertificateToPkiItem } from './crypto/pkiItems';
import { DataBase } from './database';

/** What every process has of its own, made once when this module is first loaded. */

export { cadesEnabled, isCspAvailable } from './crypto/provider';

export const certStore = new CertStore();

/** Only the main process creates and migrates the file; workers are its children and have a channel to it. */
export const dataBase = new DataBase({
  role: process.send ? 'worker' : 'main',
  describeCertificate: async (pem) => {
    const certificate = certStore.x509toObject(pem);
    const item = await convertCertificateToPkiItem(certificate, true);
    return { ...item, eku: certificate.enhancedKeyUsage };
  },
});
