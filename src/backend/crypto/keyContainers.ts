import { utils, type pki } from '../../../platform/crypto';
import type { KeyContainer } from '../../types/certificates';
import type { PkiItem } from '../../types/pkiItem';
import { asErrorMsg } from '../failure';
import { reported } from './certStore/reported';
import { convertCertificateToPkiItem, describeCertificate } from './pkiItems';
import { expectProvider, isCspAvailable, PROVIDER_NAME, PROVIDER_TYPE } from './provider';

const { Csp } = utils;

/** Every container of the provider; one whose certificate is missing or cannot be read is listed without it. */
export function loadAllContainers(): KeyContainer[] {
  const operation = { title: 'Не удалось загрузить контейнеры', operation: 'Загрузка контейнеров' };
  return reported('enumContainers', operation, () => {
    expectProvider();
    return Csp.enumContainers(PROVIDER_TYPE).map(({ container, unique, fqcnA }) => ({
      friendlyName: container,
      id: container,
      name: unique,
      // After "\\.\", up to the name of the container.
      reader: fqcnA.slice(4, fqcnA.lastIndexOf('\\')),
      certificate: getCertificateFromContainer(unique),
    }));
  });
}

export function getCertificateFromContainer(containerName: string): PkiItem | undefined {
  try {
    expectProvider();
    const certificate = Csp.getCertificateFromContainer(containerName, PROVIDER_TYPE);
    return {
      ...describeCertificate(certificate, isChainValid(certificate)),
      key: '1',
      category: 'MY',
      id: `MY_${certificate.thumbprint}`,
      verified: true,
      isSelfSigned: certificate.isSelfSigned,
    };
  } catch {
    return undefined;
  }
}

function isChainValid(certificate: pki.Certificate): boolean {
  try {
    return Csp.verifyCertificateChain(certificate);
  } catch {
    return false;
  }
}

/** What the user calls a container; operations take its unique and its full name as well. */
export function friendlyNameOf(containerName: string): string {
  const containers = isCspAvailable ? Csp.enumContainers(PROVIDER_TYPE) : [];
  const found = containers.find(({ unique, fqcnA }) => [unique, fqcnA].includes(containerName));
  return found?.container ?? containerName;
}

/** The container of a certificate that has left the store: it still holds a copy, or a later one for the same key. */
export const containerOfRemoved = ({ key }: PkiItem): string =>
  key && getCertificateFromContainer(key) ? key : '';

/** Puts the container's certificate into the personal store, bound to its key. */
export function installCertificateFromContainer(containerName: string): void {
  const title = `Не удалось установить сертификат из контейнера ${friendlyNameOf(containerName)}`;
  reported('installCertificateFromContainer', { title, operation: 'Импорт сертификата' }, () => {
    expectProvider();
    Csp.installCertificateFromContainer(containerName, PROVIDER_TYPE, PROVIDER_NAME);
  });
}

/** Deletes the container with its key. */
export function removeContainer(containerName: string): void {
  const title = `Не удалось удалить контейнер ${friendlyNameOf(containerName)}`;
  reported('deleteContainer', { title, operation: 'Удаление контейнера' }, () => {
    expectProvider();
    Csp.deleteContainer(containerName, PROVIDER_TYPE);
  });
}

export async function getContainerCertProps(containerName: string): Promise<PkiItem> {
  try {
    expectProvider();
    const certificate = Csp.getCertificateFromContainer(containerName, PROVIDER_TYPE);
    return await convertCertificateToPkiItem(certificate, false);
  } catch (error) {
    const title = `Не удалось получить, или отсутствует сертификат в контейнере ${containerName}`;
    throw asErrorMsg(error, 'getContainerCertProps', { title });
  }
}
