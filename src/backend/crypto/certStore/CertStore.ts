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
import { textOf, x509toObject } from '../pkiItems';
import { expectProvider, PROVIDER_TYPE } from '../provider';
import { certificateRequest, copyRequest } from './certificateRequest';
import { importCertificate } from './importCertificate';
import { reported, reportedLater } from './reported';

const { Csp } = utils;

/** The part of a provider's failure that tells of a prompt which the user closed. */
const CANCELLED = '0x8010006e';

/** A failure is raised as it comes: whoever needs the certificate says what that was for. */
const readText = (text: string): pki.Certificate => pki.Certificate.import(Buffer.from(text), DataFormat.PEM);

/** The process's one way to the provider's certificates, revocation lists and keys. */
export class CertStore {
  private opened?: { readonly store: pkistore.PkiStore; readonly provider: object };

  private readonly toldOf = new Set<string>();

  /** Without the provider the process goes on, with an empty store. */
  constructor() {
    try {
      this.loadStore();
    } catch (error) {
      console.error('loadStore error:', error);
    }
  }

  loadStore(): void {
    const operation = { title: 'Не удалось загрузить сертификаты ', operation: 'Загрузка сертификатов' };
    reported('loadStore', operation, () => {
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

  /** What lies in the stores now, whichever process put it there. */
  find(filter?: pkistore.StoreFilter): PkiItem[] {
    return this.open.store.find(filter) as PkiItem[];
  }

  get items(): PkiItem[] {
    return this.opened ? this.find({ provider: ['CRYPTOPRO'], type: ['CERTIFICATE', 'CRL'] }) : [];
  }

  /** A record with a text of its own stands for the certificate in it, whatever the store holds. */
  getPkiObject(item: PkiItem): pki.Certificate | pki.CRL {
    expectProvider();
    if (!item.x509) return this.stored(item);
    const certificate = readText(item.x509);
    const found = this.twinOf(certificate) ?? certificate;
    if (!item.issuers?.length) return found;
    const companions = item.issuers.map((text) => readText(text).data);
    return new pki.Certificate({ data: found.data, companions });
  }

  /** The same certificate as the store keeps it: what was worked out about that one need not be done again. */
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
      // The module complains of its own missing object, which tells the user nothing.
      if (!(cause instanceof TypeError)) throw cause;
    }
    // Profiles and accounts keep certificates that may have left the store since: one of many recipients, too.
    const { subjectFriendlyName: owner } = item;
    throw new Error(`В хранилище нет ${owner ? `сертификата «${owner}»` : 'этого объекта'}`);
  }

  /** Everything in the stores with its details; what cannot be read stays in the list, with an error beside it. */
  async getItems(): Promise<Required<ServiceResult<PkiItem[]>>> {
    const errorMsgs: ErrorMsg[] = [];
    const data = this.items.map((item) => {
      try {
        const found = this.stored(item);
        return found instanceof pki.CRL
          ? { ...item, statusCRL: Csp.verifyCRL(found) }
          : { ...item, isSelfSigned: found.isSelfSigned, eku: found.enhancedKeyUsage, x509: textOf(found) };
      } catch (error) {
        const title = 'Не удалось получить статус сертификата ';
        const pointer = { service: SECTION.certificates, operation: 'Получение сертификатов' };
        errorMsgs.push({ ...asErrorMsg(error, 'getItems', { title }), ...pointer });
        return item;
      }
    });
    return { data, errorMsgs: [...errorMsgs, ...this.tellOfDamaged()] };
  }

  /** One notice for all files of a kind that have been damaged since the last one. */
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

  /** The certificates of a serialized store, from its path or its bytes; nothing is installed. */
  SSTImport(source: string | Uint8Array): pki.CertificateCollection {
    expectProvider();
    return pkistore.PkiStore.importSST(source);
  }

  /** Whether a new key cannot be put under this name. */
  isContainerTaken(name: string): boolean {
    return Csp.isContainerTaken(name.trim());
  }

  certificateRequest(params: CertificateRequestParams): pki.Certificate {
    return certificateRequest(this, params);
  }

  copyRequest(certificate: pki.Certificate, folder: string): Promise<void> {
    return copyRequest(certificate, folder);
  }

  /** Opens the system's own dialog; false where the system has none. */
  viewCertificate(item?: PkiItem): boolean {
    return item !== undefined && this.getCertificate(item).view();
  }

  /** Gives true, and writes nothing, when there is no path: the user has cancelled the dialog. */
  async exportCertificate(
    params: CertificateExportParams & { readonly outFilePath?: string },
  ): Promise<true | undefined> {
    const { certificate, encodingType, exportPrivateKey, password, outFilePath } = params;
    if (!outFilePath) return true;
    const operation = { title: 'Не удалось экспортировать сертификат ', operation: 'Экспорт сертификата' };
    return reportedLater('exportCertificate', operation, async () => {
      const found = this.getCertificate(certificate);
      if (!exportPrivateKey) {
        const format = encodingType === 'BASE-64' ? DataFormat.PEM : DataFormat.DER;
        await replaceFile(outFilePath, found.export(format), 0o666);
      } else if (password) {
        // Nobody but the owner reads a private key.
        await replaceFile(outFilePath, Csp.certToPkcs12(found, true, password).der);
      } else {
        throw new Error('Не задан пароль для закрытого ключа');
      }
      return undefined;
    });
  }

  async exportCRL(list: PkiItem, outFilePath: string): Promise<void> {
    const operation = { title: 'Не удалось экспортировать CRL ', operation: 'Экспорт CRL' };
    await reportedLater('exportCRL', operation, () =>
      replaceFile(outFilePath, this.getPkiObject(list).export(), 0o666),
    );
  }

  addCertToStore(certificate: pki.Certificate, category: StoreCategory): true {
    const title = `Не удалось сохранить сертификат' ${certificate.subjectName}`;
    return reported('addCertToStore', { title, operation: 'Сохранение сертификата' }, () => {
      this.add(certificate, category);
      return true;
    });
  }

  /** Like `addCertToStore`, for lists as well; a failure is raised as it comes. */
  add(object: pki.Certificate | pki.CRL, category: StoreCategory): void {
    const { store, provider } = this.open;
    if (object instanceof pki.CRL) store.addCrl(provider, category, object);
    else store.addCert(provider, category, object, undefined, PROVIDER_TYPE);
  }

  removeCertificate(item: PkiItem): void {
    const operation = { title: 'Не удалось удалить сертификат ', operation: 'Удаление сертификата' };
    reported('removeCertificate', operation, () => this.remove(item));
  }

  removeCRL(item: PkiItem): void {
    reported('removeCRL', { title: 'Не удалось удалить CRL ', operation: 'Удаление CRL' }, () =>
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

  /** The full name, or an empty text when there is none or it cannot be told. */
  getContainerNameByCertificate(item: PkiItem): string {
    try {
      return Csp.getContainerNameByCertificate(this.getCertificate(item));
    } catch (error) {
      console.error('Получение имени контейнера по сертификату: ', messageOf(error));
      return '';
    }
  }

  /**
   * Removes a certificate together with its key, both or neither, or the key of one that has left the store already. A key
   * that a renewed certificate needs as well is kept. Gives the container's name as the user knows it, and what has left
   * the store.
   */
  removeContainerByCeritificate(item: PkiItem): { readonly container: string; readonly removed?: PkiItem } {
    const operation = { title: 'Не удалось удалить контейнер ', operation: 'Удаление контейнера' };
    return reported('removeContainerByCertificate', operation, () => {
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

  /** False without asking the provider for everything but personal certificates with a key. */
  getStatusExportablePrivateKey(item: PkiItem): boolean {
    if (item.category !== 'MY' || !item.key) return false;
    const title = `Не удалось проверить статус ключа сертификата ${item.subjectFriendlyName}`;
    return reported('getStatusExportablePrivateKey', { title, operation: 'Проверка сертификата' }, () => {
      const found = this.stored(item);
      return found instanceof pki.Certificate && Csp.isHaveExportablePrivateKey(found);
    });
  }

  /** Signs four bytes in memory. A signature that cannot be made is a result, not a failure. */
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
