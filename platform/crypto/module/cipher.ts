import { namesCertificate } from '../cms/certificateId';
import type { ContentCipher } from '../cms/contentCiphers';
import { log } from '../provider/log';
import { provider } from '../provider/provider';
import { runInThread } from '../threads/runInThread';
import type { CertificateData } from '../x509/certificate';
import type { KeyUsage } from '../x509/extensions';
import { BaseObject } from './baseObject';
import { report, type Callback } from './callbacks';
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

/** Names that say what is not checked, for what is. */
const OTHER_NAMES: Readonly<Record<string, string>> = {
  kupDisableKeyAgree: 'kupCheckKeyEnc',
  kupDisableKeyEnc: 'kupCheckKeyAgree',
};

export interface CipherHandle {
  recipients: CertificateData[];
  kuPolicy: string;
}

/** Encryption of files for recipients, and decryption with the provider's keys. */
export class Cipher extends BaseObject<CipherHandle> {
  constructor() {
    super({ recipients: [], kuPolicy: '' });
  }

  /** Each writing adds the certificates to the recipients. */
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
    report(async () => {
      const { recipients } = this.handle;
      const cipher = CIPHERS[algorithm];
      if (!cipher) throw new Error(`Алгоритм ${EncryptAlg[algorithm] ?? algorithm} не поддерживается`);
      if (recipients.length === 0) throw new Error('Не выбраны получатели');
      const unfit = recipients.find((certificate) => !this.isFit(certificate));
      if (unfit) throw new Error(this.refusal(unfit));
      const ders = recipients.map(({ der }) => der);
      const encoding = format === DataFormat.PEM ? 'PEM' : 'DER';
      await runInThread('encrypt', { from, target, cipher, encoding, recipients: ders });
      log('info', `Encrypted ${from} for ${recipients.map((r) => r.subjectFriendlyName).join(', ')}`);
    }, callback);
  }

  /** The file tells by itself whether it is DER or PEM. */
  decryptAsync(from: string, target: string, callback: Callback, _format?: DataFormat): void {
    report(async () => {
      const keys = await this.keysFor(from);
      try {
        await runInThread('decrypt', { from, target, keys });
        log('info', `Decrypted ${from}`);
      } finally {
        for (const { pkcs8 } of keys) pkcs8.fill(0);
      }
    }, callback);
  }

  /** The keys of the provider that the file was encrypted for. */
  private async keysFor(from: string) {
    const ids = await runInThread('recipients', from);
    const { stores, containers } = provider();
    const own = [
      ...stores.certificates('MY'),
      ...containers.list().flatMap(({ certificate }) => certificate ?? []),
    ];
    const named = own.filter((certificate) => ids.some((id) => namesCertificate(id, certificate)));
    const withKeys = named.flatMap((certificate) => {
      const container = containers.ofPublicKey(certificate.spki);
      return container ? [{ certificate, container }] : [];
    });
    const fit = withKeys.filter(({ certificate }) => this.isFit(certificate));
    if (fit.length === 0) {
      throw new Error(
        withKeys[0] ? this.refusal(withKeys[0].certificate) : 'Файл зашифрован не для ваших сертификатов',
      );
    }
    return fit.map(({ certificate, container }) => ({
      certificate: certificate.der,
      pkcs8: containers.openKey(container),
    }));
  }

  private isFit({ keyUsage }: CertificateData): boolean {
    const wanted = POLICY_USAGES[this.handle.kuPolicy];
    return !wanted || !keyUsage || keyUsage.includes(wanted);
  }

  private refusal({ subjectFriendlyName }: CertificateData): string {
    return `В сертификате «${subjectFriendlyName}» нет назначения ключа ${POLICY_USAGES[this.handle.kuPolicy]}`;
  }
}
