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
import { runWithCallback, type Callback } from './callbacks';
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
 * Utilities of the provider. A container's `name` may be its plain, unique or full name. `_type` and `_provider` are ignored,
 * because there is only one provider.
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

  /**
   * Copies the container's certificate to the personal store. It needs no link to the container, because private keys are found
   * by the public key.
   */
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

  /** Whether a container with this name exists. Includes damaged ones, which `enumContainers` leaves out. */
  static isContainerTaken(name: string): boolean {
    return provider().containers.isTaken(name);
  }

  /** Whether the private key can be unsealed. False if the secret that it was sealed with is lost. */
  static canOpenContainer(name: string): boolean {
    const { containers } = provider();
    try {
      containers.openKey(containers.get(name)).fill(0);
      return true;
    } catch {
      return false;
    }
  }

  /** Returns the full name of the container with the certificate's private key, or an empty string. */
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

  /** Returns the chain from the certificate itself to the root. */
  static buildChain(certificate: Certificate): CertificateCollection {
    return collectionOf(chainOf(questionOf(certificate)));
  }

  static buildChainAsync(certificate: Certificate, callback: Callback<CertificateCollection>): void {
    runWithCallback(() => Csp.buildChain(certificate), callback);
  }

  /** Checks with the revocation data at hand. Missing data is downloaded in the background for the next call. */
  static verifyCertificateChain(certificate: Certificate): boolean {
    const question = questionOf(certificate);
    const result = checkChain(question);
    if (result.state === 'invalid' && result.reason === 'revocationUnknown') {
      checkChainOnline(question).catch((error: unknown) => log('warning', 'No revocation data', error));
    }
    return result.state === 'valid';
  }

  static verifyCertificateChainAsync(certificate: Certificate, callback: Callback<boolean>): void {
    runWithCallback(async () => (await Csp.examineChain(certificate)).state === 'valid', callback);
  }

  /** Returns each certificate of the chain with its faults. Downloads missing revocation data first. */
  static async examineChain(certificate: Certificate, purpose?: ChainPurpose): Promise<OnlineChainResult> {
    const result = await checkChainOnline({ ...questionOf(certificate), purpose });
    const outcome = result.state === 'valid' ? result.state : result.reason;
    log('info', `Checked the chain of ${certificate.subjectFriendlyName}: ${outcome}`);
    return result;
  }

  /** Whether the CRL is currently valid and signed by a trusted issuer. */
  static verifyCRL(list: CRL): boolean {
    return checkRevocationList(list.data);
  }
}
