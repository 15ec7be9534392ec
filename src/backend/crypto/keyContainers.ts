import { utils } from '../../../platform/crypto';
import { SECTION } from '../../constants/sections';
import type { KeyContainer } from '../../types/certificates';
import type { PkiItem } from '../../types/pkiItem';
import { asErrorMsg } from '../failure';
import { withErrorRecord } from './certStore/withErrorRecord';
import { convertCertificateToPkiItem, describeCertificate } from './pkiItems';
import { expectProvider, isCspAvailable, PROVIDER_NAME, PROVIDER_TYPE } from './provider';

const { Csp } = utils;

/** Returns all key containers. `certificate` is undefined if the container has none, or if it cannot be read. */
export function loadAllContainers(): KeyContainer[] {
  try {
    expectProvider();
    const containers = Csp.enumContainers(PROVIDER_TYPE);
    return containers.map(({ container, unique, fqcnA }) => ({
      friendlyName: container,
      id: container,
      name: unique,
      // The full name is "\\.\READER\CONTAINER". The name of the container may contain backslashes too.
      reader: fqcnA.slice(4, -container.length - 1),
      certificate: getCertificateFromContainer(unique),
    }));
  } catch (error) {
    throw asErrorMsg(error, 'enumContainers', {
      title: 'Не удалось загрузить контейнеры',
      service: SECTION.certificates,
      operation: 'Загрузка контейнеров',
    });
  }
}

/** Returns the certificate without checking its chain, because the list of containers shows no verdicts. */
function getCertificateFromContainer(containerName: string): PkiItem | undefined {
  try {
    expectProvider();
    const certificate = Csp.getCertificateFromContainer(containerName, PROVIDER_TYPE);
    return {
      ...describeCertificate(certificate),
      key: '1',
      category: 'MY',
      id: `MY_${certificate.thumbprint}`,
      verified: true,
    };
  } catch {
    return undefined;
  }
}

/** Returns the short name of a key container, which users know. `containerName` may also be its unique name or its full name. */
export function friendlyNameOf(containerName: string): string {
  const containers = isCspAvailable ? Csp.enumContainers(PROVIDER_TYPE) : [];
  const found = containers.find(({ unique, fqcnA }) => [unique, fqcnA].includes(containerName));
  return found?.container ?? containerName;
}

/**
 * Returns the key container of a certificate that was removed from the store, or an empty string. In records with `x509`, `key`
 * is ignored: they may be old, and the container may contain another key by now.
 */
export function containerOfRemoved({ key, x509 }: PkiItem): string {
  try {
    return key && !x509 && Csp.getCertificateFromContainer(key, PROVIDER_TYPE) ? key : '';
  } catch {
    return '';
  }
}

/** Adds the certificate of a key container to the personal certificates, linked to its key. */
export function installCertificateFromContainer(containerName: string): void {
  const title = `Не удалось установить сертификат из контейнера ${friendlyNameOf(containerName)}`;
  withErrorRecord('installCertificateFromContainer', { title, operation: 'Импорт сертификата' }, () => {
    expectProvider();
    Csp.installCertificateFromContainer(containerName, PROVIDER_TYPE, PROVIDER_NAME);
  });
}

/** Deletes a key container. Throws if it no longer contains the certificate that the user has seen in the list. */
export function removeContainer({ name, certificate }: Pick<KeyContainer, 'name' | 'certificate'>): void {
  const title = `Не удалось удалить контейнер ${friendlyNameOf(name)}`;
  withErrorRecord('deleteContainer', { title, operation: 'Удаление контейнера' }, () => {
    expectProvider();
    if (certificate && Csp.getCertificateFromContainer(name, PROVIDER_TYPE).thumbprint !== certificate.hash) {
      throw new Error('В контейнере теперь другой сертификат. Обновите список');
    }
    Csp.deleteContainer(name, PROVIDER_TYPE);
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
