import {
  chainOf,
  checkChain,
  checkChainOnline,
  checkRevocationList,
  type OnlineChainResult,
} from '../provider/chainCheck';
import { log } from '../provider/log';
import { exportPkcs12, importPkcs12 } from '../provider/pkcs12Exchange';
import { isProviderReady, provider } from '../provider/provider';
import type { ChainPurpose } from '../trust/chain';
import type { CertificateData } from '../x509/certificate';
import { BaseObject } from './baseObject';
import { report, type Callback } from './callbacks';
import { Certificate } from './certificate';
import { CertificateCollection } from './collections';
import type { CRL } from './crl';
import { PKCS12 } from './pkcs12';

const VERSION = '1.0';

export interface ContainerDescription {
  readonly container: string;
  readonly unique: string;
  readonly fqcnA: string;
}

const versionOr =
  (failure: string, text = VERSION) =>
  (): string => {
    if (!isProviderReady()) throw new Error(failure);
    return text;
  };

const questionOf = (certificate: Certificate) => ({
  certificate: certificate.data,
  companions: certificate.handle.companions,
});

const collectionOf = (chain: readonly CertificateData[]): CertificateCollection =>
  new CertificateCollection(chain.map((data) => ({ data, companions: chain })));

/**
 * Utilities of the provider. Containers are named by their plain, unique or full name; the provider's type and name,
 * which callers pass as well, are always its own.
 */
export class Csp extends BaseObject {
  static isZode2012_256CSPAvailable = isProviderReady;
  static isZode2012_512CSPAvailable = isProviderReady;

  static getCPCSPVersion = versionOr('Unable to get CSP version');
  static getCPCSPVersionPKZI = versionOr('Unable to get PKZI version');
  static getCPCSPVersionSKZI = versionOr('Unable to get SKZI version');
  static getCPCSPSecurityLvl = versionOr('Unable to get CSP security level', 'не сертифицирован');

  static enumContainers(_type?: number, _provider?: string): ContainerDescription[] {
    return provider()
      .containers.list()
      .map(({ name, unique, fullName }) => ({ container: name, unique, fqcnA: fullName }));
  }

  static getCertificateFromContainer(name: string, _type?: number, _provider?: string): Certificate {
    const { certificate } = provider().containers.get(name);
    if (!certificate) throw new Error(`В контейнере «${name}» нет сертификата`);
    return new Certificate({ data: certificate });
  }

  /** Puts the container's certificate into the personal store; it finds its key by itself. */
  static installCertificateFromContainer(name: string, _type?: number, _provider?: string): void {
    const { data: object } = Csp.getCertificateFromContainer(name);
    provider().stores.add('MY', { type: 'CERTIFICATE', object });
    log('info', `Installed the certificate of the container "${name}"`);
  }

  static installCertificateToContainer(
    certificate: Certificate,
    name: string,
    _type?: number,
    _provider?: string,
  ): void {
    provider().containers.setCertificate(name, certificate.data);
  }

  static deleteContainer(name: string, _type?: number, _provider?: string): void {
    provider().containers.remove(name);
    log('info', `Deleted the key container "${name}"`);
  }

  /** Whether no new key can be put under the name: a container that cannot be read now keeps its name, too. */
  static isContainerTaken(name: string): boolean {
    return provider().containers.isTaken(name);
  }

  /** Whether its key can be read: it may have been sealed under a secret that is gone. */
  static canOpenContainer(name: string): boolean {
    const { containers } = provider();
    try {
      containers.openKey(containers.get(name)).fill(0);
      return true;
    } catch {
      return false;
    }
  }

  /** The full name of the container with the certificate's private key; an empty text when there is none. */
  static getContainerNameByCertificate(certificate: Certificate, _category = 'MY'): string {
    return provider().containers.ofPublicKey(certificate.data.spki)?.fullName ?? '';
  }

  static isHaveExportablePrivateKey(certificate: Certificate): boolean {
    return provider().containers.ofPublicKey(certificate.data.spki)?.exportable ?? false;
  }

  static certToPkcs12(certificate: Certificate, withPrivateKey: boolean, password: string): PKCS12 {
    return new PKCS12({ der: exportPkcs12(certificate.data, withPrivateKey, password) });
  }

  static importPkcs12(file: PKCS12, password: string) {
    const imported = importPkcs12(file.der, password);
    return { ...imported, certificates: imported.certificates.map((data) => new Certificate({ data })) };
  }

  /** The certificate itself first and the root last. */
  static buildChain(certificate: Certificate): CertificateCollection {
    return collectionOf(chainOf(questionOf(certificate)));
  }

  static buildChainAsync(certificate: Certificate, callback: Callback<CertificateCollection>): void {
    report(() => Csp.buildChain(certificate), callback);
  }

  /** With the revocation data at hand. What is missing is fetched meanwhile, so that the next question finds it. */
  static verifyCertificateChain(certificate: Certificate): boolean {
    const question = questionOf(certificate);
    const result = checkChain(question);
    if (result.state === 'invalid' && result.reason === 'revocationUnknown') {
      checkChainOnline(question).catch((error: unknown) => log('warning', 'No revocation data', error));
    }
    return result.state === 'valid';
  }

  static verifyCertificateChainAsync(certificate: Certificate, callback: Callback<boolean>): void {
    report(async () => (await Csp.examineChain(certificate)).state === 'valid', callback);
  }

  /** The same check with all that it finds: every member of the chain and what is wrong with it. */
  static async examineChain(certificate: Certificate, purpose?: ChainPurpose): Promise<OnlineChainResult> {
    const result = await checkChainOnline({ ...questionOf(certificate), purpose });
    const outcome = result.state === 'valid' ? result.state : result.reason;
    log('info', `Checked the chain of ${certificate.subjectFriendlyName}: ${outcome}`);
    return result;
  }

  /** True for a list that its issuer signed, whose issuer is trusted, and that is in force. */
  static verifyCRL(list: CRL): boolean {
    return checkRevocationList(list.data);
  }
}
