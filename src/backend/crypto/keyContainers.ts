import { utils } from '../../../platform/crypto';
import { SECTION } from '../../constants/sections';
import type { KeyContainer } from '../../types/certificates';
import type { PkiItem } from '../../types/pkiItem';
import { asErrorMsg } from '../failure';
import { reported } from './certStore/reported';
import { convertCertificateToPkiItem, describeCertificate } from './pkiItems';
import { expectProvider, isCspAvailable, PROVIDER_NAME, PROVIDER_TYPE } from './provider';

const { Csp } = utils;

/** Every container of the provider; one whose certificate is missing or cannot be read is listed without it. */
export function loadAllContainers(): KeyContainer[] {
  try {
    expectProvider();
    const containers = Csp.enumContainers(PROVIDER_TYPE);
    return containers.map(({ container, unique, fqcnA }) => ({
      friendlyName: container,
      id: container,
      name: unique,
      // Behind "\\.\" and before the container's name, which may hold backslashes of its own.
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

/** Without a verdict: lists show none, and details ask for their own. */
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

/** What the user calls a container; operations take its unique and its full name as well. */
export function friendlyNameOf(containerName: string): string {
  const containers = isCspAvailable ? Csp.enumContainers(PROVIDER_TYPE) : [];
  const found = containers.find(({ unique, fqcnA }) => [unique, fqcnA].includes(containerName));
  return found?.container ?? containerName;
}

/**
 * The container of a certificate that has left the store: it still holds a copy, or a later one for the same key. A record
 * with a text of its own finds its key by that; the container that it names may hold another key by now.
 */
export function containerOfRemoved({ key, x509 }: PkiItem): string {
  try {
    return key && !x509 && Csp.getCertificateFromContainer(key, PROVIDER_TYPE) ? key : '';
  } catch {
    return '';
  }
}

/** Puts the container's certificate into the personal store, bound to its key. */
export function installCertificateFromContainer(containerName: string): void {
  const title = `Не удалось установить сертификат из контейнера ${friendlyNameOf(containerName)}`;
  reported('installCertificateFromContainer', { title, operation: 'Импорт сертификата' }, () => {
    expectProvider();
    Csp.installCertificateFromContainer(containerName, PROVIDER_TYPE, PROVIDER_NAME);
  });
}

/** Deletes the container with its key, provided that it still holds the certificate with which it was listed. */
export function removeContainer({ name, certificate }: Pick<KeyContainer, 'name' | 'certificate'>): void {
  const title = `Не удалось удалить контейнер ${friendlyNameOf(name)}`;
  reported('deleteContainer', { title, operation: 'Удаление контейнера' }, () => {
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
