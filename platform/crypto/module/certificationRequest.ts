import { createHash, randomBytes, randomUUID } from 'node:crypto';
import { curveByOid } from '../algorithms/curves';
import { generatePrivateKey } from '../algorithms/zodeSignature';
import { derOctets } from '../asn1/der';
import { equalBytes } from '../bytes';
import { publicKeyOfPrivate, type PrivateKey } from '../keys/privateKey';
import { replaceFile } from '../provider/files';
import { withKey } from '../provider/keyContainers';
import { provider } from '../provider/provider';
import { buildCertificate, parseCertificate } from '../x509/certificate';
import { ExtensionOid, type TypedExtension } from '../x509/extensions';
import { attributeOid, encodeName, parseNameText, type NameAttribute } from '../x509/names';
import { toDer, toPem } from '../x509/pem';
import { buildRequest, parseRequest } from '../x509/request';
import { BaseObject } from './baseObject';
import { Certificate } from './certificate';
import type { ExtensionCollection } from './collections';
import { DataFormat } from './enums';

/** OIDs of the curves for new keys. Of the curves of each length, these are the ones that other programs use. */
const NEW_KEY_CURVES: Readonly<Record<string, string>> = {
  'zode2012-256': '1.2.643.2.2.36.0',
  'zode2012-512': '1.2.643.7.1.2.1.2.1',
};

const YEAR_S = 31_536_000;

export interface RequestHandle {
  subject: readonly NameAttribute[];
  extensions: readonly TypedExtension[];
  pubKeyAlgorithm: string;
  /** DER of the request, made with the key pair on first use. `save` reuses it, so that every file holds the same request. */
  der?: Uint8Array;
}

/** The subject of a request, as text ("CN=...,C=RU") or as a list of attributes. */
export type RequestSubject = string | readonly { readonly type: string; readonly value: string }[];

function readSubject(subject: RequestSubject): readonly NameAttribute[] {
  if (typeof subject === 'string') return parseNameText(subject);
  return subject
    .filter(({ type, value }) => type && value)
    .map(({ type, value }) => {
      const oid = attributeOid(type);
      if (!oid) throw new TypeError(`"${type}" is no attribute of a name`);
      return { type: oid, value };
    });
}

/** A certificate request; its key pair is made in a new key container when the request is first used. */
export class CertificationRequest extends BaseObject<RequestHandle> {
  version = 0;
  containerName: string = randomUUID();
  exportableFlag = false;

  constructor() {
    super({ subject: [], extensions: [], pubKeyAlgorithm: 'zode2012-256' });
  }

  /** Whether a request file is for the key of the certificate. Throws if the file is not a request. */
  static isForKeyOf(certificate: Certificate, requestFile: Uint8Array): boolean {
    return equalBytes(parseRequest(toDer(requestFile)).publicKey.spki, certificate.data.spki);
  }

  set subject(subject: RequestSubject) {
    this.handle.subject = readSubject(subject);
  }

  set extensions(extensions: ExtensionCollection) {
    this.handle.extensions = extensions.handle.flatMap(({ data }) => data ?? []);
  }

  get pubKeyAlgorithm(): string {
    return this.handle.pubKeyAlgorithm;
  }

  set pubKeyAlgorithm(name: string) {
    if (!(name in NEW_KEY_CURVES)) throw new TypeError(`Unknown key algorithm "${name}"`);
    this.handle.pubKeyAlgorithm = name;
  }

  save(path: string, format: DataFormat = DataFormat.PEM): void {
    const der = this.request();
    const content = format === DataFormat.PEM ? Buffer.from(toPem(der, 'CERTIFICATE REQUEST')) : der;
    replaceFile(path, content, 0o666);
  }

  /**
   * Makes a self-signed certificate, and before that the key pair if there is none yet. The certificate is valid for `seconds`
   * from now. `serial` is decimal; if empty, it is random.
   */
  toCertificate(seconds = YEAR_S, serial = ''): Certificate {
    this.request();
    const { containers } = provider();
    const container = containers.get(this.containerName);
    const name = encodeName(this.handle.subject);
    const notBefore = new Date();
    return withKey(containers.openKey(container), (signer) => {
      const publicKey = publicKeyOfPrivate(signer);
      const keyId = derOctets(createHash('sha1').update(publicKey.spki).digest());
      const der = buildCertificate({
        serial: serial ? BigInt(serial) : BigInt(`0x${randomBytes(8).toString('hex')}`),
        issuer: name,
        subject: name,
        notBefore,
        notAfter: new Date(notBefore.getTime() + seconds * 1000),
        publicKey,
        extensions: [
          ...this.handle.extensions,
          { oid: ExtensionOid.subjectKeyIdentifier, critical: false, value: keyId },
        ],
        signer,
      });
      return new Certificate({ data: parseCertificate(der) });
    });
  }

  private request(): Uint8Array {
    const { handle } = this;
    if (handle.der) return handle.der;
    const curve = curveByOid(NEW_KEY_CURVES[handle.pubKeyAlgorithm]!)!;
    const key: PrivateKey = { kind: 'zode', curve, value: generatePrivateKey(curve) };
    try {
      const { subject, extensions } = handle;
      const der = buildRequest({ subject: encodeName(subject), key, extensions, version: this.version });
      provider().containers.create(this.containerName, key, this.exportableFlag);
      handle.der = der;
      return der;
    } finally {
      key.value.fill(0);
    }
  }
}
