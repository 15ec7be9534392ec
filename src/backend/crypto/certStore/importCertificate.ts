import { open } from 'node:fs/promises';
import { extname } from 'node:path';
import { DataFormat, pki, utils } from '../../../../platform/crypto';
import type {
  BestStore,
  CertificateImportParams,
  CertificateImportResult,
} from '../../../types/certificates';
import type { StoreCategory } from '../../../types/pkiItem';
import { failure, messageOf } from '../../failure';
import { getFileEncoding } from '../getFileEncoding';
import { categoryOf } from '../pkiItems';
import { expectProvider, PROVIDER_NAME, PROVIDER_TYPE } from '../provider';
import type { CertStore } from './CertStore';

const { Csp } = utils;

/** Brings a certificate, a revocation list or a PKCS#12 file into the provider's stores. */
export async function importCertificate(
  certStore: CertStore,
  { path = '', password, ...choice }: CertificateImportParams,
): Promise<CertificateImportResult> {
  let subject = 'сертификат';
  try {
    const file = await getFileType(path);
    if (file instanceof pki.Certificate) return importCertificateFile(certStore, file, { path, ...choice });
    if (file instanceof pki.CRL) {
      subject = 'список отзыва';
      certStore.add(file, 'CA');
      return { success: true, itemType: 'crl', certificate: file.issuerName };
    }
    if (!file) {
      throw new Error((await isDamaged(path)) ? 'Файл повреждён' : 'Неизвестный формат файла ');
    }
    if (password === undefined) return { success: false, path };
    Csp.importPkcs12(file, password);
    return { success: true, itemType: 'pfx' };
  } catch (error) {
    throw failure({
      title: `Не удалось импортировать ${subject} ${path}`,
      text: `importCertificate: ${messageOf(error)}`,
      service: 'Сертификаты',
      operation: 'Импорт сертификата',
    });
  }
}

/** What the file holds, told by its contents; nothing when it is none of the three. */
export async function getFileType(path: string): Promise<pki.Certificate | pki.CRL | pki.PKCS12 | undefined> {
  expectProvider();
  const format = DataFormat[await getFileEncoding(path)];
  for (const kind of [pki.Certificate, pki.CRL, pki.PKCS12]) {
    try {
      return kind.load(path, format);
    } catch {
      // It is of another kind.
    }
  }
  return undefined;
}

const EXTENSIONS = ['.cer', '.crt', '.crl', '.pfx', '.p12'];

/** A download that broke off still begins like a DER file and has the name of one. */
async function isDamaged(path: string): Promise<boolean> {
  if (!EXTENSIONS.includes(extname(path).toLowerCase())) return false;
  const file = await open(path);
  try {
    const { buffer } = await file.read(Buffer.alloc(1), 0, 1, 0);
    return buffer[0] === 0x30;
  } finally {
    await file.close();
  }
}

function importCertificateFile(
  certStore: CertStore,
  certificate: pki.Certificate,
  { path, store, getBestStore }: CertificateImportParams & { readonly path: string },
): CertificateImportResult {
  const container = Csp.getContainerNameByCertificate(certificate);
  const bestStore = container ? 'MY' : categoryOf(certificate);
  const category = chooseStore(store, bestStore, !getBestStore && store !== undefined);
  if (!category) return { success: false, bestStore, path };
  // Whoever signs itself may be trusted when the user says so; a certificate of somebody else never becomes a root.
  const isNoRoot = category === 'ROOT' && !certificate.isSelfSigned;
  handleCertificateImport(certStore, certificate, isNoRoot ? 'CA' : category, container);
  return {
    success: true,
    itemType: 'cer',
    certificate: certificate.subjectName,
    ...(store !== 'CaAndRoot' && { hash: certificate.thumbprint }),
  };
}

const STORES: readonly string[] = ['MY', 'AddressBook', 'ROOT', 'CA'] satisfies BestStore[];

/** The store to import into; nothing when the user is to be asked first. */
function chooseStore(section: string | undefined, best: BestStore, isForced: boolean): BestStore | undefined {
  if (section === 'CaAndRoot') return best === 'ROOT' || best === 'CA' ? best : isForced ? 'ROOT' : undefined;
  const asked = section === 'MyAll' ? 'MY' : section;
  if (!isForced) return asked === best ? best : undefined;
  // Lists, requests and keys are shown in sections of their own, which hold no certificates.
  return STORES.includes(asked ?? '') ? (asked as BestStore) : best;
}

/** A personal certificate goes through the container of its key, any other straight into the store. */
export function handleCertificateImport(
  certStore: CertStore,
  certificate: pki.Certificate,
  category: StoreCategory,
  containerName: string,
): void {
  expectProvider();
  if (containerName && category === 'MY') {
    Csp.installCertificateToContainer(certificate, containerName, PROVIDER_TYPE);
    Csp.installCertificateFromContainer(containerName, PROVIDER_TYPE, PROVIDER_NAME);
  } else {
    certStore.add(certificate, category);
  }
}
