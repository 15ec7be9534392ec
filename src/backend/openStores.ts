import { CertStore } from './crypto/certStore/CertStore';
import { convertCertificateToPkiItem } from './crypto/pkiItems';
import { DataBase } from './database';
import { logger } from './journal';
import { setStores } from './singletons';

/**
 * Opens the database, the certificate store and the journal. Workers call this in their entry points, the main process in
 * `openDataFolder`. The main process creates and migrates the database, so it must call this before the workers start.
 */
export function openStores(role: 'main' | 'worker'): void {
  const dataBase = new DataBase({
    role,
    describeCertificate: async (pem) => {
      const certificate = certStore.x509toObject(pem);
      const item = await convertCertificateToPkiItem(certificate, true);
      return { ...item, eku: certificate.enhancedKeyUsage };
    },
  });
  dataBase.journal = (record) => logger.error(record);
  logger.findSettings = () => (dataBase.isOpen ? dataBase.getJournalSettings()[0] : undefined);
  const certStore = new CertStore();
  setStores({ dataBase, certStore });
}
