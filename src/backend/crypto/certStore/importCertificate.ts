import { createHash } from 'node:crypto';
import { stat } from 'node:fs/promises';
import { extname } from 'node:path';
import { setImmediate as nextTurn } from 'node:timers/promises';
import { membersOf, pki, utils, WrongPasswordError } from '../../../../platform/crypto';
import { SECTION } from '../../../constants/sections';
import type {
  CertificateStoreName,
  CertificateImportParams,
  CertificateImportResult,
  ImportedFile,
  ImportedObject,
  PasswordQuestion,
} from '../../../types/certificates';
import { isPast } from '../../../shared/text/isPast';
import type { StoreCategory } from '../../../types/pkiItem';
import { failure, messageOf } from '../../failure';
import { pickLeafCertificate } from '../pickLeafCertificate';
import { categoryOf, describeCertificate } from '../pkiItems';
import { expectProvider, PROVIDER_TYPE } from '../provider';
import { readObjectFile } from '../readObjectFile';
import type { CertStore } from './CertStore';

const { Csp } = utils;

/** Imports certificates, CRLs or a PKCS#12 file into the provider's stores. */
export async function importCertificate(
  certStore: CertStore,
  { path = '', password, digest, ...choice }: CertificateImportParams,
): Promise<CertificateImportResult> {
  let subject = 'сертификат';
  try {
    expectProvider();
    // A folder counts as an empty file, so that the error says that the format is unknown.
    const bytes = (await stat(path)).isDirectory() ? new Uint8Array() : await readObjectFile(path);
    const source = { path, digest: createHash('sha256').update(bytes).digest('hex') };
    if (digest && digest !== source.digest)
      throw new Error('Файл изменился после того, как вы его выбрали. Импортируйте его ещё раз');
    const { objects, damaged } = readAll(bytes);
    if (objects.some((object) => object instanceof pki.Certificate)) {
      const result = await importCertificates(certStore, objects, source, choice);
      return result.success ? { ...result, ...damaged } : result;
    }
    if (objects.length > 0) {
      subject = 'список отзыва';
      const [first, ...others] = await placeAll(certStore, objects);
      return { success: true, ...first!, ...(others.length > 0 && { others }), ...damaged };
    }
    const container = readContainer(bytes);
    if (!container) throw new Error(damaged || isDamaged(bytes, path) ? 'Файл повреждён' : UNKNOWN_FORMAT);
    return p12Import(certStore, container, source, password);
  } catch (error) {
    throw failure({
      title: `Не удалось импортировать ${subject} ${path}`,
      text: `importCertificate: ${messageOf(error)}`,
      service: SECTION.certificates,
      operation: 'Импорт сертификата',
    });
  }
}

const UNKNOWN_FORMAT =
  'Неизвестный формат файла. Импортировать можно сертификаты (.cer, .crt, .pem), списки отзыва (.crl) и контейнеры PKCS#12 (.pfx, .p12)';

/** Reads all certificates and CRLs of a file. Damaged ones are skipped and counted. */
function readAll(bytes: Uint8Array) {
  let damaged = 0;
  try {
    const objects = pki.loadObjects(bytes, () => damaged++);
    return { objects, damaged: damaged > 0 && { damaged } };
  } catch {
    // The file may be a PKCS#12 container.
    return { objects: [], damaged: false } as const;
  }
}

function readContainer(bytes: Uint8Array): pki.PKCS12 | undefined {
  try {
    return pki.PKCS12.import(bytes);
  } catch {
    return undefined;
  }
}

const EXTENSIONS = ['.cer', '.crt', '.crl', '.pfx', '.p12'];

/** Whether the file is probably an incomplete download: its extension is known, and it starts like a DER file. */
const isDamaged = (bytes: Uint8Array, path: string): boolean =>
  EXTENSIONS.includes(extname(path).toLowerCase()) && bytes[0] === 0x30;

/**
 * Path and SHA-256 of the file. If the user must be asked for a password or a store, they are returned with the question. The
 * next request contains them again, and fails if the file has changed.
 */
type Source = Pick<PasswordQuestion, 'path' | 'digest'>;

function p12Import(
  certStore: CertStore,
  file: pki.PKCS12,
  source: Source,
  password?: string,
): CertificateImportResult {
  if (password === undefined) return { success: false, ...source, isPasswordWrong: false };
  try {
    const { keys, damaged, certificates } = Csp.importPkcs12(file, password);
    return {
      success: true,
      itemType: 'pfx',
      ...(keys === 0 && { hasNoKey: true }),
      ...(damaged > 0 && { damaged }),
      ...untrustedRoot(certStore, certificates),
    };
  } catch (error) {
    if (error instanceof WrongPasswordError) return { success: false, ...source, isPasswordWrong: true };
    throw error;
  }
}

/** Imports the main certificate into the store that the user has chosen, and all other objects into the stores that suit them. */
async function importCertificates(
  certStore: CertStore,
  objects: readonly (pki.Certificate | pki.CRL)[],
  source: Source,
  { store, getBestStore }: CertificateImportParams,
): Promise<CertificateImportResult> {
  const certificates = objects.filter((object) => object instanceof pki.Certificate);
  const own = certificates.filter(containerOf);
  const certificate = pickLeafCertificate(own.length > 0 ? own : certificates);
  const container = containerOf(certificate);
  const bestStore = container ? 'MY' : categoryOf(certificate);
  const category = chooseStore(store, bestStore, !getBestStore && store !== undefined);
  if (!category)
    return { success: false, ...source, bestStore, certificate: describeCertificate(certificate) };
  // The user may decide to trust a self-signed certificate. Any other certificate never becomes a root.
  const isNoRoot = category === 'ROOT' && !certificate.isSelfSigned;
  handleCertificateImport(certStore, certificate, isNoRoot ? 'CA' : category, container);
  const others = await placeAll(
    certStore,
    objects.filter((object) => object !== certificate),
    store === 'CaAndRoot' && certificates.every(({ isCA }) => isCA),
  );
  return {
    success: true,
    itemType: 'cer',
    certificate: certificate.subjectName,
    ...untrustedRoot(certStore, certificates),
    ...(store !== 'CaAndRoot' && { hash: certificate.thumbprint }),
    ...(others.length > 0 && { others }),
  };
}

/**
 * Returns the root of the user's own certificate, if the same file contains both and the root is not trusted yet. Returns
 * undefined if another chain leads to a trusted root, because `buildChain` prefers that one.
 */
function untrustedRoot(
  certStore: CertStore,
  file: readonly pki.Certificate[],
): Pick<ImportedFile, 'root'> | undefined {
  const own = file.filter(containerOf);
  const head = own.length > 0 ? rootOf(pickLeafCertificate(own)) : undefined;
  const root = file.find(({ thumbprint }) => thumbprint === head?.thumbprint);
  if (!root?.isCA || isPast(root.notAfter)) return undefined;
  const isTrusted = certStore.find({ category: ['ROOT'], hash: root.thumbprint }).length > 0;
  return isTrusted ? undefined : { root: describeCertificate(root) };
}

function rootOf(certificate: pki.Certificate): pki.Certificate | undefined {
  try {
    return membersOf(Csp.buildChain(certificate)).at(-1);
  } catch {
    // An issuer is missing.
    return undefined;
  }
}

const containerOf = (certificate: pki.Certificate): string => Csp.getContainerNameByCertificate(certificate);

/**
 * Imports objects into the stores that suit them. Root certificates go to CA, where they are not trusted. If `areRootsTrusted` is
 * set, because the user has imported them in the section for CAs, they go to ROOT.
 */
async function placeAll(
  certStore: CertStore,
  objects: readonly (pki.Certificate | pki.CRL)[],
  areRootsTrusted = false,
): Promise<ImportedObject[]> {
  // Looked up once, because a file may contain a thousand certificates, and `find` reads the folders again after each import.
  const known = new Set(certStore.find({ type: ['CERTIFICATE'] }).map(({ hash }) => hash));
  const placed: ImportedObject[] = [];
  for (const object of objects) {
    placed.push(place(certStore, object, known, areRootsTrusted));
    // Each import blocks this process while it writes to the disk, so let other requests run in between.
    await nextTurn();
  }
  return placed;
}

function place(
  certStore: CertStore,
  object: pki.Certificate | pki.CRL,
  known: ReadonlySet<string | undefined>,
  areRootsTrusted: boolean,
): ImportedObject {
  if (object instanceof pki.CRL) {
    certStore.add(object, 'CA');
    return { itemType: 'crl', certificate: object.issuerName };
  }
  const container = containerOf(object);
  const isRoot = areRootsTrusted && object.isSelfSigned && !isPast(object.notAfter);
  const category = container ? 'MY' : isRoot ? 'ROOT' : object.isCA ? 'CA' : 'AddressBook';
  // A known root certificate may still be untrusted, so it is imported again.
  if (container || isRoot || !known.has(object.thumbprint)) {
    handleCertificateImport(certStore, object, category, container);
  }
  return { itemType: 'cer', certificate: object.subjectName };
}

const STORES: readonly string[] = ['MY', 'AddressBook', 'ROOT', 'CA'] satisfies CertificateStoreName[];

/** Returns the store to import into, or undefined if the user must be asked first. */
function chooseStore(
  section: string | undefined,
  best: CertificateStoreName,
  isForced: boolean,
): CertificateStoreName | undefined {
  if (section === 'CaAndRoot') return best === 'ROOT' || best === 'CA' ? best : isForced ? 'ROOT' : undefined;
  const asked = section === 'MyAll' ? 'MY' : section;
  if (!isForced) return asked === best ? best : undefined;
  // Sections for CRLs, requests and keys have no store for certificates, so the best one is used.
  return STORES.includes(asked ?? '') ? (asked as CertificateStoreName) : best;
}

/** Adds a certificate to a store. A personal certificate is also saved in its key container, unless that contains a newer one. */
export function handleCertificateImport(
  certStore: CertStore,
  certificate: pki.Certificate,
  category: StoreCategory,
  containerName: string,
): void {
  expectProvider();
  if (containerName && category === 'MY') {
    Csp.installCertificateToContainer(certificate, containerName, PROVIDER_TYPE);
  }
  certStore.add(certificate, category);
  // An earlier import may have put the certificate into CA as untrusted. It is removed there, or else it would be listed twice.
  const untrusted =
    category === 'ROOT' && certStore.find({ category: ['CA'], hash: certificate.thumbprint })[0];
  if (untrusted) certStore.removeCertificate(untrusted);
}
