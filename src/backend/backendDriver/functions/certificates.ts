/*
 * Carries out the window's requests on certificates and key containers. Most handlers pass their
 * work as a callback to `resultOf`, which yields either the data or error messages, so a failure
 * reaches the window as part of the result. Changes write a success record to the journal as the
 * last step of that callback, so a change that throws leaves none. Reading the list or the
 * containers can first force a refresh of revocation data.
 */
import { forceRevocationRefresh } from '../../../../platform/crypto';
import { SECTION } from '../../../constants/sections';
import type { CertificateWorkerFunctions, WorkerHandlers } from '../../../types/messages';
import type { PkiItem } from '../../../types/pkiItem';
import {
  friendlyNameOf,
  installCertificateFromContainer,
  loadAllContainers,
  removeContainer,
} from '../../crypto/keyContainers';
import { isForEncryption, verifyCertChainPromise } from '../../crypto/OstrelCryptoAPI';
import { describeCertificate, describeChain, verdictOn } from '../../crypto/pkiItems';
import { asErrorMsg, failure } from '../../failure';
import { logger } from '../../journal';
import { reportAll, resultOf } from '../../report';
import { certStore } from '../../singletons';

const service = SECTION.certificates;

const tell = (operation: string, title: string): void => logger.info(failure({ title, service, operation }));

const tellRemoved = ({ issuerFriendlyName, serial }: PkiItem): void =>
  tell('Удаление сертификата', `Удалён сертификат ${issuerFriendlyName}: ${serial}`);

/**
 * An item with neither `x509` nor `type` is not treated as a certificate: it gets an empty chain,
 * not an error.
 */
async function chainOf(item: PkiItem): Promise<PkiItem[]> {
  const isCertificate = item.x509 || item.type;
  return isCertificate ? describeChain(await verifyCertChainPromise(certStore.getCertificate(item))) : [];
}

/**
 * Functions for the certificate store and key containers. Changes are synchronous, so that each one ends before the next begins:
 * the window deletes several certificates without waiting for the first result.
 */
export const certificateFunctions: WorkerHandlers<CertificateWorkerFunctions> = {
  getCertX509: async (item) => {
    const { issuerFriendlyName = '' } = item;
    const about = {
      title: `Ошибка при получении Х509 сертификата ${issuerFriendlyName}`,
      functionName: 'getCertX509',
      operation: `Получение Х509 сертификата ${issuerFriendlyName}`,
    };
    // On failure the result is an empty string, with the reason in `errorMsgs` beside it.
    const { data = '', errorMsgs } = await resultOf({ ...about, service }, () =>
      certStore.certInfoToPem(item),
    );
    return { result: data, errorMsgs };
  },

  certificateRequest: async (params) => {
    const operation = 'Создание сертификата';
    const { containerName = '' } = params.CRKeyParametres;
    // Declared outside the callback so that it outlives a failure in it: if the request throws,
    // the window still learns whether the container name was already in use.
    let isContainerTaken = false;
    const { data: made, errorMsgs = [] } = await resultOf({ service, operation }, () => {
      // Must come before the request, so that the answer describes the state before anything is
      // created.
      isContainerTaken = certStore.isContainerTaken(containerName);
      const certificate = certStore.certificateRequest(params);
      tell(operation, `Cоздан сертификат ${certificate.issuerFriendlyName}`);
      return certificate;
    });
    if (!made) return { result: { errorMsgs, isContainerTaken } };
    const cert = describeCertificate(made);
    const { CRSavePath: folder, selfSigned } = params;
    // A self-signed certificate is finished here even if a folder was given; there is no request
    // to copy.
    if (!folder || selfSigned) return { result: { cert } };
    // The certificate exists by now, so a failed copy does not turn the result into a failure: the
    // window gets `cert` together with the errors.
    const copied = await resultOf({ service, operation }, () => certStore.copyRequest(made, folder));
    return { result: { cert, ...(copied.errorMsgs && { errorMsgs: copied.errorMsgs }) } };
  },

  addCertToAddressBook: async (item) => {
    const about = { title: 'Не удалось сохранить сертификат', functionName: 'addCertToAddressBook' };
    const result = await resultOf({ ...about, service, operation: 'Сохранение сертификата' }, () =>
      certStore.addCertToStore(certStore.getCertificate(item), 'AddressBook'),
    );
    return { result };
  },

  getCerts: async (isUpdateNeeded) => {
    const title = 'Не удалось загрузить сертификаты';
    const opening = { title, service, operation: 'Загрузка сертификатов' };
    const { data: listed, errorMsgs } = await resultOf(opening, () => {
      // The store is reloaded before `getItems` reads it, so the returned list already reflects
      // the reload.
      if (isUpdateNeeded) {
        certStore.loadStore();
        forceRevocationRefresh();
      }
      return certStore.getItems();
    });
    // Two kinds of errors are kept apart. Without `listed` the whole loading failed. Otherwise
    // `listed.errorMsgs` accompanies a usable list, and these errors are reported under their own
    // operation.
    if (!listed) return { result: { errorMsgs } };
    const reading = { service, operation: 'Получение сертификатов' };
    return { result: { data: listed.data, errorMsgs: reportAll(listed.errorMsgs, reading) } };
  },

  getCertChain: async (item) => {
    const about = { title: 'Не удалось построить цепочку', functionName: 'getCertChain' };
    const operation = 'Получение свойств сертификата';
    return { result: await resultOf({ ...about, service, operation }, () => chainOf(item)) };
  },

  // Errors are not logged: the window calls this for each certificate of a list, and the same error would fill the journal.
  getCertStatus: async ({ isForSigning, ...item }) => {
    try {
      const purpose = isForSigning ? 'signing' : undefined;
      const certificate = certStore.getCertificate(item);
      const { status, ...why } = await verdictOn(certificate, purpose);
      // The flag is present just when the certificate is unfit for encryption. One that is fit
      // adds no field, so a reader must take its absence as fit.
      const usage = (await isForEncryption(certificate)) ? {} : { isNotForEncryption: true };
      return { result: { data: status, ...why, ...usage } };
    } catch (error) {
      const record = asErrorMsg(error, 'getCertStatus', { title: 'Не удалось проверить сертификат' });
      // `service` and `operation` come after the spread, so they replace the values that the
      // record may already have.
      return { result: { errorMsgs: [{ ...record, service, operation: 'Проверка сертификата' }] } };
    }
  },

  getContainers: async (isAsked) => ({
    result: await resultOf({ service, operation: 'Загрузка контейнеров' }, () => {
      // Has to precede the loading, or the containers would be read before the refresh was
      // requested.
      if (isAsked) forceRevocationRefresh();
      return loadAllContainers();
    }),
  }),

  installCertificateFromContainer: async (name) => {
    const operation = 'Установка сертификата';
    const result = await resultOf({ service, operation }, () => {
      installCertificateFromContainer(name);
      tell(operation, `Установлен сертификат из контейнера ${friendlyNameOf(name)}`);
    });
    return { result };
  },

  removeContainer: async (container) => {
    const operation = 'Удаление контейнера';
    const result = await resultOf({ service, operation }, () => {
      // Looked up before the removal, since the journal record below still needs the name once the
      // container is gone.
      const friendlyName = friendlyNameOf(container.name);
      removeContainer(container);
      tell(operation, `Удалён контейнер ${friendlyName}`);
    });
    return { result };
  },

  removeContainerByCeritificate: async (item) => {
    const operation = 'Удаление контейнера';
    const result = await resultOf({ service, operation }, () => {
      const { container, removed } = certStore.removeContainerByCeritificate(item);
      // `removed` may be absent. The journal then gets a record for the container alone; otherwise
      // the certificate is recorded first.
      if (removed) tellRemoved(removed);
      tell(operation, `Удалён контейнер ${container}`);
    });
    return { result };
  },

  removeCertificate: async (item) => {
    const operation = 'Удаление сертификата';
    const result = await resultOf({ service, operation }, () => {
      certStore.removeCertificate(item);
      // The record is built from the item that the window sent, so its issuer name and serial
      // number must be filled in there.
      tellRemoved(item);
    });
    return { result };
  },
};
