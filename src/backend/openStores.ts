import { CertStore } from './crypto/certStore/CertStore';
import { convertCertificateToPkiItem } from './crypto/pkiItems';
import { DataBase } from './database';
import { logger } from './journal';
import { setStores } from './singletons';

/**
 * Opens database, certificate store and journal for this process; each entry point does so once. Only the main process
 * creates and migrates the database, so workers are started after it.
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
