import { matchesCertificate, type CertificateId } from '../cms/certificateId';
import type { PathOrBytes } from '../cms/content';
import type { ContentCipher } from '../cms/contentCiphers';
import { log } from '../provider/log';
import { provider } from '../provider/provider';
import { runInThread } from '../threads/runInThread';
import type { DecryptMessage } from '../threads/threadFunctions';
import type { CertificateData } from '../x509/certificate';
import type { KeyUsage } from '../x509/extensions';
import { friendlyName } from '../x509/names';
import { BaseObject } from './baseObject';
import { runWithCallback, type Callback } from './callbacks';
import type { Certificate } from './certificate';
import type { CertificateCollection } from './collections';
import { DataFormat, EncryptAlg } from './enums';

const CIPHERS: Readonly<Partial<Record<EncryptAlg, ContentCipher>>> = {
  [EncryptAlg.ZODE_28147]: 'zode28147',
  [EncryptAlg.ZODE_R3412_2015_M]: 'magma',
  [EncryptAlg.ZODE_R3412_2015_K]: 'kuznyechik',
  [EncryptAlg.AES_128]: 'aes128',
  [EncryptAlg.AES_192]: 'aes192',
  [EncryptAlg.AES_256]: 'aes256',
};

/** The key usage that each policy demands of a recipient's certificate. */
const POLICY_USAGES: Readonly<Record<string, KeyUsage>> = {
  kupCheckKeyEnc: 'keyEncipherment',
  kupCheckKeyAgree: 'keyAgreement',
};

/** Other names of these policies: disabling the check for one key usage means checking for the other one. */
const OTHER_NAMES: Readonly<Record<string, string>> = {
  kupDisableKeyAgree: 'kupCheckKeyEnc',
  kupDisableKeyEnc: 'kupCheckKeyAgree',
};

const nameOf = (place: PathOrBytes): string => (typeof place === 'string' ? place : `${place.length} bytes`);

export interface CipherHandle {
  recipients: CertificateData[];
  kuPolicy: string;
}

/** Encryption of files for recipients, and decryption with the provider's keys. */
export class Cipher extends BaseObject<CipherHandle> {
  constructor() {
    super({ recipients: [], kuPolicy: '' });
  }

  /** Assigning adds to the recipients instead of replacing them. */
  set recipientsCerts(certificates: CertificateCollection) {
    for (let i = 0; i < certificates.length; i++) this.handle.recipients.push(certificates.items(i).data);
  }

  set kuPolicy(name: string) {
    this.handle.kuPolicy = OTHER_NAMES[name] ?? name;
  }

  encryptAsync(
    from: string,
    target: string,
    callback: Callback,
    algorithm: EncryptAlg = EncryptAlg.ZODE_28147,
    format: DataFormat = DataFormat.PEM,
  ): void {
    runWithCallback(async () => void (await this.encrypt({ from, target, algorithm, format })), callback);
  }

  /** Encrypts in memory, for small data that need not be written to disk. The result is DER. */
  encryptBytesAsync(
    from: Uint8Array,
    callback: Callback<Uint8Array>,
    algorithm: EncryptAlg = EncryptAlg.ZODE_28147,
  ): void {
    const order = { from: Uint8Array.from(from), algorithm, format: DataFormat.DER };
    runWithCallback(async () => (await this.encrypt(order)) as Uint8Array, callback);
  }

  private async encrypt(order: {
    readonly from: PathOrBytes;
    readonly target?: string;
    readonly algorithm: EncryptAlg;
    readonly format: DataFormat;
  }): Promise<Uint8Array | void> {
    const { from, target, algorithm, format } = order;
    const { recipients } = this.handle;
    const cipher = CIPHERS[algorithm];
    if (!cipher) throw new Error(`Алгоритм ${EncryptAlg[algorithm] ?? algorithm} не поддерживается`);
    if (recipients.length === 0) throw new Error('Не выбраны получатели');
    const unfit = recipients.find((certificate) => !this.isFit(certificate));
    if (unfit) throw new Error(this.refusal(unfit));
    const ders = recipients.map(({ der }) => der);
    const encoding = format === DataFormat.PEM ? 'PEM' : 'DER';
    const encrypted = await runInThread('encrypt', { from, target, cipher, encoding, recipients: ders });
    log('info', `Encrypted ${nameOf(from)} for ${recipients.map((r) => r.subjectFriendlyName).join(', ')}`);
    return encrypted;
  }

  /** `_format` is ignored, because DER and PEM are detected by the first bytes of the file. */
  decryptAsync(from: string, target: string, callback: Callback, _format?: DataFormat): void {
    runWithCallback(async () => void (await this.decrypt(from, target)), callback);
  }

  /** Whether the file is encrypted, even if no key of the user can decrypt it. */
  isEncrypted(path: string): Promise<boolean> {
    return runInThread('recipients', path).then(
      () => true,
      () => false,
    );
  }

  decryptBytesAsync(from: Uint8Array, callback: Callback<Uint8Array>): void {
    runWithCallback(async () => (await this.decrypt(Uint8Array.from(from))) as Uint8Array, callback);
  }

  private async decrypt(from: PathOrBytes, target?: string): Promise<Uint8Array | void> {
    const { keys, refusal } = await this.keysFor(from);
    try {
      const decrypted = await runInThread('decrypt', { from, target, keys, refusal });
      log('info', `Decrypted ${nameOf(from)}`);
      return decrypted;
    } finally {
      for (const { pkcs8 } of keys) pkcs8.fill(0);
    }
  }

  /** Returns the provider's keys that may decrypt the file. */
  private async keysFor(from: PathOrBytes): Promise<Pick<DecryptMessage, 'keys' | 'refusal'>> {
    const ids = await runInThread('recipients', from);
    const { stores, containers } = provider();
    const own = [
      ...stores.certificates('MY'),
      // A web service may have stored the user's own certificate among those of other people.
      ...stores.certificates('AddressBook'),
      ...containers.list().flatMap(({ certificate }) => certificate ?? []),
    ];
    const named = own.filter((certificate) => ids.some((id) => matchesCertificate(id, certificate)));
    const withKeys = named.flatMap((certificate) => {
      const container = containers.ofPublicKey(certificate.spki);
      return container ? [{ certificate, container }] : [];
    });
    // The policy only decides which keys are tried first, as the file may have been encrypted for any of them.
    const [fit, others] = [true, false].map((isFit) =>
      withKeys.filter(({ certificate }) => this.isFit(certificate) === isFit),
    );
    const keys: { certificate: Uint8Array; pkcs8: Uint8Array }[] = [];
    let lost: unknown;
    for (const { certificate, container } of [...fit!, ...others!])
      try {
        keys.push({ certificate: certificate.der, pkcs8: containers.openKey(container) });
      } catch (error) {
        // Another key may still open the file.
        lost ??= error;
      }
    if (keys.length > 0) return { keys };
    const refusal = lost instanceof Error ? lost.message : whoCanOpen(ids);
    const spare = spareKeys();
    if (spare.length === 0) throw new Error(refusal, { cause: lost });
    return { keys: spare, refusal };
  }

  /** Whether the policy allows encryption for the certificate. */
  accepts({ data }: Certificate): boolean {
    return this.isFit(data);
  }

  private isFit({ keyUsage }: CertificateData): boolean {
    const wanted = POLICY_USAGES[this.handle.kuPolicy];
    return !wanted || !keyUsage || keyUsage.includes(wanted);
  }

  private refusal({ subjectFriendlyName }: CertificateData): string {
    return `В сертификате «${subjectFriendlyName}» нет назначения ключа ${POLICY_USAGES[this.handle.kuPolicy]}`;
  }
}

/**
 * Returns all ZODE keys that are stored with a certificate, to be tried if there is no key for the certificates that the file
 * names: after a renewal, the file may name the old certificate of one of these keys. Other kinds of keys are left out, because a
 * wrong one is not always detected.
 */
function spareKeys(): DecryptMessage['keys'] {
  const { containers } = provider();
  return containers.list().flatMap((container) => {
    const { certificate } = container;
    if (!certificate?.publicKey.zode) return [];
    try {
      return [{ certificate: certificate.der, pkcs8: containers.openKey(container) }];
    } catch {
      return [];
    }
  });
}

const NAMED = 3;

/** Returns the error message for a file that no key here can open. It lists the needed certificates, if known. */
function whoCanOpen(recipients: readonly CertificateId[]): string {
  const known = recipients.flatMap(({ issuer, serial }) =>
    issuer ? `${serial} (${friendlyName(issuer)})` : [],
  );
  const wanted = known.slice(0, NAMED).join(' или ');
  const advice = wanted && `, импортируйте в личные сертификаты № ${wanted} вместе с ключом`;
  return `Файл зашифрован не для ваших сертификатов${advice}`;
}
