/*
 * Answers requests to export, import, view, check and convert certificates, CRLs and private key
 * containers. Apart from `convertCertificate` and `getContainerNameByCertificate`, the handlers
 * run inside `reporting`; where a path is needed they ask for it in a dialog, and then they hand
 * the work to `certStore`. What was exported, imported or removed is journalled with `tell` after
 * the work. A cancelled dialog is an ordinary outcome that gives `undefined` or `false`, not an
 * error. A contact's certificate is not put into the store: its file is parsed by `pki`, and one
 * certificate suited to encryption is picked from it.
 */
import { pki } from '../../platform/crypto';
import { handleCertificateImport } from '../../src/backend/crypto/certStore/importCertificate';
import { convertCertificate } from '../../src/backend/crypto/convertCertificate';
import { pickLeafCertificate } from '../../src/backend/crypto/pickLeafCertificate';
import { isForEncryption } from '../../src/backend/crypto/OstrelCryptoAPI';
import { readObjectFile } from '../../src/backend/crypto/readObjectFile';
import { convertX509ToCertificates } from '../../src/backend/crypto/pkiItems';
import { failure, messageOf } from '../../src/backend/failure';
import { cleanFileName } from '../../src/backend/files';
import { logger } from '../../src/backend/journal';
import { certStore } from '../../src/backend/singletons';
import { reporting } from '../../src/backend/report';
import { SECTION } from '../../src/constants/sections';
import { isNotRSA } from '../../src/shared/certificates/certificateNames';
import { isPast } from '../../src/shared/text/isPast';
import type { ImportedFile, ImportedObject } from '../../src/types/certificates';
import type { CertificateRequests, Handlers } from '../../src/types/messages';
import type { Application } from '../Application';

const SERVICE = SECTION.certificates;
const IMPORTED = ['cer', 'crl', 'pfx', 'p12', 'crt', 'pem'];

/**
 * Successes go through `failure` as well, so they have the same fields as errors in the journal
 * and differ by the info level.
 */
const tell = (operation: string, title: string): void =>
  logger.info(failure({ title, service: SERVICE, operation }));

/** Handles requests about certificates, CRLs and keys, using the certificate store of the main process. */
export function certificateHandlers(app: Application): Handlers<CertificateRequests> {
  // Gives `undefined` when no file is chosen. With the flag the dialog offers only `.cer`, without
  // it every extension in `IMPORTED`.
  const chooseFile = (isCertificateOnly?: boolean): Promise<string | undefined> =>
    app.shell.chooseFile({
      title: 'Выбор сертификата',
      filters: [{ name: 'All Files', extensions: isCertificateOnly ? ['cer'] : IMPORTED }],
    });

  return {
    exportCertificate: (params) => {
      const operation = 'Экспорт сертификата';
      return reporting({ functionName: 'exportCertificate', service: SERVICE, operation }, async () => {
        const { certificate, exportPrivateKey } = params;
        // The extension sets both the suggested name and the dialog filter. For a subject named
        // "Ann" the suggestion is "Ann.pfx" with the private key and "Ann.cer" without it.
        const extension = exportPrivateKey ? 'pfx' : 'cer';
        const outFilePath = await app.shell.chooseSavePath({
          title: operation,
          startPath: cleanFileName(`${certificate.subjectFriendlyName}.${extension}`),
          filters: [{ name: 'Cертификаты', extensions: [extension] }],
        });
        // The await matters: if the store fails, the error leaves the function before the success
        // entry below is written.
        if (outFilePath) await certStore.exportCertificate({ ...params, outFilePath });
        const exported = `Экспортирован сертификат ${certificate.issuerFriendlyName}: ${certificate.serial}`;
        tell(operation, outFilePath ? exported : 'Экспорт сертификата отменен');
        return outFilePath !== undefined;
      });
    },

    getStatusExportablePrivateKey: (certificate) =>
      reporting({ functionName: 'getStatusExportablePrivateKey' }, () =>
        certStore.getStatusExportablePrivateKey(certificate),
      ),

    // `addFromContacts` is split off because it only narrows the file dialog. The store gets the
    // remaining parameters.
    importCertificate: ({ addFromContacts, ...params }) => {
      const operation = 'Импорт сертификата';
      const about = { functionName: 'importCertificate', service: SERVICE, operation };
      return reporting(about, async () => {
        // A path in the request skips the dialog. Because of `||`, an empty path counts as none.
        const path = params.path || (await chooseFile(addFromContacts));
        if (!path) return undefined;
        const result = await certStore.importCertificate({ ...params, path });
        // An unsuccessful import is returned and not thrown, so the caller has to look at
        // `success`. Nothing is journalled here in that case.
        if (!result.success) return result;
        // One file can bring several objects. The result describes one of them itself and lists
        // the rest in `others`, so a result with two others makes three journal entries.
        for (const imported of [result, ...(result.others ?? [])]) {
          tell(operation, whatWasImported(imported, path));
        }
        return result;
      });
    },

    trustRoot: (certificate) => {
      const operation = 'Импорт сертификата';
      const title = `Не удалось импортировать сертификат ${certificate.subjectFriendlyName}`;
      return reporting({ functionName: 'trustRoot', title, service: SERVICE, operation }, () => {
        // The certificate in the request serves for the error title and for finding the store's
        // own object. It is this found object that goes into `ROOT`.
        const root = certStore.getCertificate(certificate);
        handleCertificateImport(certStore, root, 'ROOT', '');
        tell(operation, `Импортирован сертификат. Субъект: ${root.subjectName}`);
      });
    },

    viewCertificate: (certificate) => {
      const title = `Не удалось открыть сертификат ${certificate.issuerFriendlyName}`;
      const about = { title, service: SERVICE, operation: 'Просмотр сертификата' };
      return reporting({ functionName: 'viewCertificate', ...about }, () =>
        certStore.viewCertificate(certificate),
      );
    },

    requestCertificateFromFile: ({ addFromContacts }) => {
      const title = 'Не удалось прочитать сертификат из файла';
      const about = { title, service: SERVICE, operation: 'Импорт сертификата' };
      return reporting({ functionName: 'loadCertificate', ...about }, async () => {
        const path = await chooseFile(addFromContacts);
        if (!path) return undefined;
        const bytes = await readObjectFile(path);
        // A file may also contain objects that are not certificates, and these are left out.
        const found = pki.loadObjects(bytes).filter((object) => object instanceof pki.Certificate);
        // If no certificate was found among the objects, the whole file is tried as a single
        // certificate. Should that throw too, the request fails under the title above.
        const certificate =
          found.length > 0 ? await pickContactCertificate(found) : pki.Certificate.import(bytes);
        // The converter works on lists of base64 text, so one certificate goes in and the first
        // result comes out, or `undefined` if there is none.
        return (await convertX509ToCertificates([certificate.export().toString('base64')]))?.[0];
      });
    },

    privateKeyContainerTest: (certificate) =>
      reporting({ functionName: 'privateKeyContainerTest' }, () => {
        try {
          return certStore.privateKeyContainerTest(certificate);
        } catch (error) {
          // The error is replaced by one that names the certificate's issuer and keeps the
          // original message as its text.
          const title = `Ошибка проверки сертификата ${certificate.issuerFriendlyName}`;
          const text = messageOf(error);
          throw failure({ title, text, service: SERVICE, operation: 'Проверка сертификата' });
        }
      }),

    exportCRL: ({ CRL }) => {
      const operation = 'Экспорт CRL';
      return reporting({ functionName: 'exportCRL', service: SERVICE, operation }, async () => {
        const path = await app.shell.chooseSavePath({
          title: operation,
          startPath: 'crl.crl',
          filters: [{ name: 'CRL', extensions: ['crl'] }],
        });
        // Nothing is written after a cancelled dialog, but the cancellation is still journalled
        // below.
        if (path) await certStore.exportCRL(CRL, path);
        tell(operation, path ? `Экспортирован список отзыва ${path}` : 'Экспорт списка отзыва отменен');
        return path !== undefined;
      });
    },

    removeCRL: (list) =>
      reporting({ functionName: 'removeCRL' }, () => {
        certStore.removeCRL(list);
        tell('Удаление CRL', `Удалён список отзыва ${list.issuerFriendlyName}`);
      }),

    // The property does not shadow the import, so this calls the imported function and not itself.
    convertCertificate: ({ data, type }) => convertCertificate(data, type),

    // Removes the location from a full name such as "\\.\LOCATION\name", because users know containers only by their name.
    getContainerNameByCertificate: (certificate) =>
      certStore.getContainerNameByCertificate(certificate).replace(/^\\\\\.\\[^\\]*\\/, ''),
  };
}

/**
 * Returns the certificate to encrypt for a contact. Many people have a separate one for signing, which may be in the same file.
 */
async function pickContactCertificate(certificates: readonly pki.Certificate[]): Promise<pki.Certificate> {
  // This first pick settles whose certificate is wanted. The search below stays with that subject,
  // so certificates of issuers in the same file cannot be chosen by it.
  const meant = pickLeafCertificate(certificates);
  // `meant` itself is missing from this list if it has expired.
  const ofOwner = certificates.filter(
    ({ subjectName, notAfter }) => subjectName === meant.subjectName && !isPast(notAfter),
  );
  // `filter` cannot wait for a promise, so the answers are collected first, in the order of
  // `ofOwner`, and matched by index below. `isForEncryption` is not called for RSA keys.
  const isUsable = await Promise.all(
    ofOwner.map(async (one) => isNotRSA(one.publicKeyAlgorithm) && (await isForEncryption(one))),
  );
  const usable = ofOwner.filter((_, i) => isUsable[i]);
  // Example: one owner has a signing and an encryption certificate, both valid and not RSA.
  // `isUsable` is [false, true], so the second is returned even if `meant` was the first. If none
  // is usable, `meant` is returned, even when expired or unsuited.
  return usable.length > 0 ? pickLeafCertificate(usable) : meant;
}

/**
 * There is no default branch: the three cases cover the item types, so a new type needs its own
 * text here. A PFX is named by its path, the others by `certificate`.
 */
function whatWasImported({ itemType, certificate }: ImportedFile | ImportedObject, path: string): string {
  switch (itemType) {
    case 'cer':
      return `Импортирован сертификат. Субъект: ${certificate}`;
    case 'crl':
      return `Импортирован список отзыва. Издатель: ${certificate}`;
    case 'pfx':
      return `Импортирован PFX ${path}`;
  }
}
