import { cms, DataFormat, pki, pkistore, utils } from '../../../../platform/crypto';
import { PROVIDER_DIR } from '../../../constants/paths';
import { SECTION } from '../../../constants/sections';
import type {
  CertificateExportParams,
  CertificateImportParams,
  CertificateImportResult,
  CertificateRequestParams,
  KeyTestResult,
} from '../../../types/certificates';
import type { ErrorMsg, ServiceResult } from '../../../types/errors';
import type { PkiItem, StoreCategory } from '../../../types/pkiItem';
import { asErrorMsg, failure, messageOf } from '../../failure';
import { replaceFile } from '../../files';
import { containerOfRemoved, friendlyNameOf } from '../keyContainers';
import { base64Of, x509toObject } from '../pkiItems';
import { expectProvider, PROVIDER_TYPE } from '../provider';
import { certificateRequest, copyRequest } from './certificateRequest';
import { importCertificate } from './importCertificate';
import { withErrorRecord, withErrorRecordAsync } from './withErrorRecord';

const { Csp } = utils;

/** Part of the provider's error message if the user has closed its prompt. */
const CANCELLED = '0x8010006e';

/**
 * Parses a certificate. Throws the original error, unlike `x509toObject`, because the caller tells the user which operation has
 * failed.
 */
const readText = (text: string): pki.Certificate => pki.Certificate.import(Buffer.from(text), DataFormat.PEM);

/** Access to the certificates, CRLs and private keys of the crypto provider. Each process has one instance. */
export class CertStore {
  private opened?: { readonly store: pkistore.PkiStore; readonly provider: object };

  private readonly toldOf = new Set<string>();

  /** Does not throw if the provider is not available. Then `items` is empty, and most methods throw. */
  constructor() {
    try {
      this.loadStore();
    } catch (error) {
      console.error('loadStore error:', error);
    }
  }

  loadStore(): void {
    const operation = { title: 'Не удалось загрузить сертификаты ', operation: 'Загрузка сертификатов' };
    withErrorRecord('loadStore', operation, () => {
      expectProvider();
      const store = new pkistore.PkiStore(PROVIDER_DIR);
      this.opened = { store, provider: new pkistore.StoreProvider().handle };
    });
  }

  private get open() {
    expectProvider();
    if (!this.opened) throw new Error('Хранилище сертификатов не открыто');
    return this.opened;
  }

  /** Returns the current content of the stores, including changes by other processes. */
  find(filter?: pkistore.StoreFilter): PkiItem[] {
    return this.open.store.find(filter) as PkiItem[];
  }

  get items(): PkiItem[] {
    return this.opened ? this.find({ provider: ['CRYPTOPRO'], type: ['CERTIFICATE', 'CRL'] }) : [];
  }

  /** If `item.x509` is set, returns the certificate in that text, otherwise the stored object. */
  getPkiObject(item: PkiItem): pki.Certificate | pki.CRL {
    expectProvider();
    if (!item.x509) return this.stored(item);
    const certificate = readText(item.x509);
    const found = this.twinOf(certificate) ?? certificate;
    if (!item.issuers?.length) return found;
    const companions = item.issuers.map((text) => readText(text).data);
    return new pki.Certificate({ data: found.data, companions });
  }

  /** Returns the stored object for the same certificate, because it caches the results of earlier checks. */
  private twinOf(certificate: pki.Certificate): pki.Certificate | undefined {
    try {
      const twin = this.stored({ type: 'CERTIFICATE', hash: certificate.thumbprint });
      return twin instanceof pki.Certificate && twin.equals(certificate) ? twin : undefined;
    } catch {
      return undefined;
    }
  }

  getCertificate(item: PkiItem): pki.Certificate {
    const found = this.getPkiObject(item);
    if (!(found instanceof pki.Certificate)) throw new Error('Это не сертификат');
    return found;
  }

  private stored(item: PkiItem): pki.Certificate | pki.CRL {
    const { store } = this.open;
    try {
      const found = store.getItem(item);
      if (found) return found;
    } catch (cause) {
      // For a missing object, the module throws a TypeError that means nothing to the user, so the message below replaces it.
      if (!(cause instanceof TypeError)) throw cause;
    }
    // The message names the owner, because the certificate may be one of many recipients. It may have been removed from the store
    // after the user has chosen it.
    const { subjectFriendlyName: owner } = item;
    throw new Error(`В хранилище нет ${owner ? `сертификата «${owner}»` : 'этого объекта'}`);
  }

  /**
   * Returns all certificates and CRLs with their details. Objects that cannot be read are returned without details, and reported
   * in `errorMsgs`.
   */
  async getItems(): Promise<Required<ServiceResult<PkiItem[]>>> {
    const errorMsgs: ErrorMsg[] = [];
    const data = this.items.map((item) => {
      try {
        const found = this.stored(item);
        return found instanceof pki.CRL
          ? { ...item, statusCRL: Csp.verifyCRL(found) }
          : { ...item, isSelfSigned: found.isSelfSigned, eku: found.enhancedKeyUsage, x509: base64Of(found) };
      } catch (error) {
        const title = 'Не удалось получить статус сертификата ';
        const pointer = { service: SECTION.certificates, operation: 'Получение сертификатов' };
        errorMsgs.push({ ...asErrorMsg(error, 'getItems', { title }), ...pointer });
        return item;
      }
    });
    return { data, errorMsgs: [...errorMsgs, ...this.tellOfDamaged()] };
  }

  /** Returns one error for all damaged certificates and one for all damaged keys. Each file is reported only once. */
  private tellOfDamaged(): ErrorMsg[] {
    if (!this.opened) return [];
    const { store } = this.opened;
    const kinds = [
      ['В списке не хватает сертификатов: файлы хранилища повреждены', store.damagedFiles()],
      ['Закрытые ключи не открываются: их файлы повреждены', store.damagedKeys()],
    ] as const;
    return kinds.flatMap(([title, files]) => {
      const damaged = files.filter((path) => !this.toldOf.has(path));
      for (const path of damaged) this.toldOf.add(path);
      const pointer = { service: SECTION.certificates, operation: 'Получение сертификатов' };
      return damaged.length > 0 ? [failure({ ...pointer, title, text: damaged.join('\n') })] : [];
    });
  }

  certInfoToPem(item: PkiItem): string {
    return this.getCertificate(item).export(DataFormat.PEM).toString();
  }

  objectTox509(item: PkiItem): Buffer {
    try {
      return this.getCertificate(item).export();
    } catch (error) {
      throw asErrorMsg(error, 'objectTox509', { title: 'Не удалось конвертировать сертификат ' });
    }
  }

  x509toObject(text: string): pki.Certificate {
    return x509toObject(text);
  }

  importCertificate(params: CertificateImportParams): Promise<CertificateImportResult> {
    return importCertificate(this, params);
  }

  /** Reads the certificates of a serialized store (.sst), given as a path or as bytes. Installs nothing. */
  SSTImport(source: string | Uint8Array): pki.CertificateCollection {
    expectProvider();
    return pkistore.PkiStore.importSST(source);
  }

  isContainerTaken(name: string): boolean {
    return Csp.isContainerTaken(name.trim());
  }

  certificateRequest(params: CertificateRequestParams): pki.Certificate {
    return certificateRequest(this, params);
  }

  copyRequest(certificate: pki.Certificate, folder: string): Promise<void> {
    return copyRequest(certificate, folder);
  }

  /** Opens the certificate dialog of the operating system. Returns false if it has none. */
  viewCertificate(item?: PkiItem): boolean {
    return item !== undefined && this.getCertificate(item).view();
  }

  /** Returns undefined when the file is written. Without `outFilePath`, writes nothing and returns true. */
  async exportCertificate(
    params: CertificateExportParams & { readonly outFilePath?: string },
  ): Promise<true | undefined> {
    const { certificate, encodingType, exportPrivateKey, password, outFilePath } = params;
    if (!outFilePath) return true;
    const operation = { title: 'Не удалось экспортировать сертификат ', operation: 'Экспорт сертификата' };
    return withErrorRecordAsync('exportCertificate', operation, async () => {
      const found = this.getCertificate(certificate);
      if (!exportPrivateKey) {
        const format = encodingType === 'BASE-64' ? DataFormat.PEM : DataFormat.DER;
        await replaceFile(outFilePath, found.export(format), 0o666);
      } else if (password) {
        // By default, `replaceFile` creates a file that only its owner can read, as needed for a private key.
        await replaceFile(outFilePath, Csp.certToPkcs12(found, true, password).der);
      } else {
        throw new Error('Не задан пароль для закрытого ключа');
      }
      return undefined;
    });
  }

  async exportCRL(list: PkiItem, outFilePath: string): Promise<void> {
    const operation = { title: 'Не удалось экспортировать CRL ', operation: 'Экспорт CRL' };
    await withErrorRecordAsync('exportCRL', operation, () =>
      replaceFile(outFilePath, this.getPkiObject(list).export(), 0o666),
    );
  }

  addCertToStore(certificate: pki.Certificate, category: StoreCategory): true {
    const title = `Не удалось сохранить сертификат' ${certificate.subjectName}`;
    return withErrorRecord('addCertToStore', { title, operation: 'Сохранение сертификата' }, () => {
      this.add(certificate, category);
      return true;
    });
  }

  /** Like `addCertToStore`, but also accepts CRLs, and throws the original error. */
  add(object: pki.Certificate | pki.CRL, category: StoreCategory): void {
    const { store, provider } = this.open;
    if (object instanceof pki.CRL) store.addCrl(provider, category, object);
    else store.addCert(provider, category, object, undefined, PROVIDER_TYPE);
  }

  removeCertificate(item: PkiItem): void {
    const operation = { title: 'Не удалось удалить сертификат ', operation: 'Удаление сертификата' };
    withErrorRecord('removeCertificate', operation, () => this.remove(item));
  }

  removeCRL(item: PkiItem): void {
    withErrorRecord('removeCRL', { title: 'Не удалось удалить CRL ', operation: 'Удаление CRL' }, () =>
      this.remove(item),
    );
  }

  private remove(item: PkiItem): void {
    const { store, provider } = this.open;
    if (!item.provider) throw new Error('Неизвестный провайдер');
    const found = this.stored(item);
    if (found instanceof pki.CRL) store.deleteCrl(provider, item.category ?? '', found);
    else store.deleteCert(provider, item.category ?? '', found);
  }

  /** Returns the full name of the key container, or an empty string if there is none or an error occurs. */
  getContainerNameByCertificate(item: PkiItem): string {
    try {
      return Csp.getContainerNameByCertificate(this.getCertificate(item));
    } catch (error) {
      console.error('Получение имени контейнера по сертификату: ', messageOf(error));
      return '';
    }
  }

  /**
   * Deletes a certificate and its key container, or neither if one fails. The certificate may already be missing from the store.
   * Throws if another certificate uses the same key, for example a renewed one.
   */
  removeContainerByCeritificate(item: PkiItem): { readonly container: string; readonly removed?: PkiItem } {
    const operation = { title: 'Не удалось удалить контейнер ', operation: 'Удаление контейнера' };
    return withErrorRecord('removeContainerByCertificate', operation, () => {
      expectProvider();
      const name = this.getContainerNameByCertificate(item) || containerOfRemoved(item);
      if (!name) throw new Error('Не удалось найти контейнер по сертификату');
      const container = friendlyNameOf(name);
      const other = this.otherOwner(item, container);
      if (other) {
        const { subjectFriendlyName, serial } = other;
        throw new Error(
          `Контейнер «${container}» нужен и другому сертификату: ${subjectFriendlyName}, ${serial}`,
        );
      }
      const removed = this.find({ category: ['MY'] }).find(({ hash }) => hash === item.hash);
      const certificate = removed && this.getCertificate(removed);
      if (removed) this.remove(removed);
      try {
        Csp.deleteContainer(name, PROVIDER_TYPE);
      } catch (error) {
        if (certificate) this.add(certificate, 'MY');
        throw error;
      }
      return { container, removed };
    });
  }

  private otherOwner({ hash }: PkiItem, container: string): PkiItem | undefined {
    const others = this.find({ category: ['MY'] }).filter((other) => other.hash !== hash);
    return others.find(({ key }) => key && friendlyNameOf(key) === container);
  }

  /** For anything but personal certificates with a key, returns false without asking the provider. */
  getStatusExportablePrivateKey(item: PkiItem): boolean {
    if (item.category !== 'MY' || !item.key) return false;
    const title = `Не удалось проверить статус ключа сертификата ${item.subjectFriendlyName}`;
    return withErrorRecord(
      'getStatusExportablePrivateKey',
      { title, operation: 'Проверка сертификата' },
      () => {
        const found = this.stored(item);
        return found instanceof pki.Certificate && Csp.isHaveExportablePrivateKey(found);
      },
    );
  }

  /** Creates a test signature in memory. If that fails, returns the failure as a result instead of throwing it. */
  privateKeyContainerTest(item: PkiItem): KeyTestResult {
    const certificate = this.getCertificate(item);
    const signedData = new cms.SignedData();
    signedData.content = { type: cms.SignedDataContentType.buffer, data: Buffer.from('test') };
    try {
      signedData.sign(certificate);
      return { certificate: item, success: true, cancel: false };
    } catch (error) {
      return { certificate: item, success: false, cancel: messageOf(error).includes(CANCELLED) };
    }
  }
}
