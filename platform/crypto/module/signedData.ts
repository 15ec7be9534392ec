import { stat } from 'node:fs/promises';
import { octetsOf } from '../asn1/ber';
import { contentBytes, type Content, type Encoding } from '../cms/content';
import { readCertificates } from '../cms/evidence';
import { stateOf } from '../cms/source';
import { AttributeOid, attributesOf, valuesOf, type SignerInfo } from '../cms/signerInfo';
import { encodeSignedData, type SignedData as SignedDataRecord } from '../cms/signedData';
import { fromHex, toHex } from '../bytes';
import { log } from '../provider/log';
import { prepareSigning } from '../provider/signing';
import { signNow, type SignMessage } from '../threads/threadFunctions';
import { runInThread, runBlocking } from '../threads/runInThread';
import { parseCertificate } from '../x509/certificate';
import { BaseObject } from './baseObject';
import { runWithCallback, type Callback } from './callbacks';
import { Certificate } from './certificate';
import { CertificateCollection } from './collections';
import { DataFormat, SignedDataContentType } from './enums';
import { membersOf } from './membersOf';
import { ServiceCircuitBreaker } from './ServiceCircuitBreaker';
import { CadesParams, TimestampParams, toTimestampOptions } from './signParams';
import { Signer, SignerCollection, SignerHandle } from './signer';

const DETACHED = 4;
const NO_ATTRIBUTES = 512;
/** The flags of signing policies by name, in ascending order of value. */
const POLICIES = [
  ['detached', DETACHED],
  ['noAttributes', NO_ATTRIBUTES],
] as const;

export type SignedContent =
  | { readonly type: SignedDataContentType.url; readonly data: string }
  | { readonly type: SignedDataContentType.buffer; readonly data: Uint8Array }
  | {
      readonly type: SignedDataContentType.hash;
      readonly data: { readonly value: Uint8Array | string; readonly alg_id: string };
    };

export interface SignedDataHandle {
  /** The signature as loaded or made. */
  data?: SignedDataRecord;
  isDetached: boolean;
  signers: readonly SignerHandle[];
  /** The document that the caller has set, for signing or for checking a detached signature. */
  content?: Content;
  policies: number;
  /**
   * Cache of document digests that a valid signature has confirmed. The key is the hash algorithm with the file's size and times
   * (`stateOf`), so that a changed document is read again.
   */
  readonly digests: Map<string, Content>;
  signParams?: CadesParams | TimestampParams;
}

const encodingOf = (format: DataFormat): Encoding => (format === DataFormat.PEM ? 'PEM' : 'DER');

/** The signed `messageDigest` attribute. */
function signedDigest({ signedAttributes, digestAlgorithm }: SignerInfo): Content {
  const [attribute] = attributesOf(signedAttributes, AttributeOid.messageDigest);
  return { kind: 'digest', algorithm: digestAlgorithm, value: octetsOf(valuesOf(attribute!)[0]!) };
}

function contentOf({ type, data }: SignedContent): Content {
  switch (type) {
    case SignedDataContentType.url:
      return { kind: 'file', path: data };
    case SignedDataContentType.buffer:
      return { kind: 'bytes', bytes: Uint8Array.from(data) };
    case SignedDataContentType.hash: {
      if (!data?.value?.length) {
        throw new TypeError("SignedData::content: hash value is not specified for 'hash' content type");
      }
      const value = typeof data.value === 'string' ? fromHex(data.value) : Uint8Array.from(data.value);
      return { kind: 'digest', algorithm: data.alg_id, value };
    }
  }
}

/**
 * Adds the file's present size and times (`stateOf`), so that the check fails if the file changes before it is read.
 * Asynchronous, so that an unresponsive network drive does not block the thread.
 */
async function pinned(content: Content): Promise<Content> {
  if (content.kind !== 'file' || content.state !== undefined) return content;
  return { ...content, state: stateOf(await stat(content.path, { bigint: true })) };
}

/** Signed data, attached or detached, CMS or CAdES. */
export class SignedData extends BaseObject<SignedDataHandle> {
  /** Value of `content`: set by the caller, or read from an attached signature. */
  private record: SignedContent | undefined;

  constructor() {
    super({ isDetached: false, signers: [], policies: 0, digests: new Map() });
  }

  get content(): SignedContent | undefined {
    const attached = this.handle.data?.content;
    if (!this.record && attached) {
      this.record = { type: SignedDataContentType.buffer, data: Buffer.from(contentBytes(attached)) };
    }
    return this.record;
  }

  set content(content: SignedContent) {
    this.handle.content = contentOf(content);
    this.record = content;
  }

  get isContentAvailable(): boolean {
    return (this.handle.data?.content ?? this.handle.content) !== undefined;
  }

  get policies(): string[] {
    return POLICIES.filter(([, flag]) => this.handle.policies & flag).map(([name]) => name);
  }

  set policies(names: readonly string[]) {
    const wanted = new Set(names.map((name) => name.toLowerCase()));
    this.handle.policies = POLICIES.filter(([name]) => wanted.has(name.toLowerCase())).reduce(
      (flags, [, flag]) => flags | flag,
      0,
    );
  }

  get signParams(): CadesParams | TimestampParams | undefined {
    return this.handle.signParams;
  }

  set signParams(params: CadesParams | TimestampParams) {
    if (!params) throw new TypeError('SignedData::signParams: Wrong input param');
    this.handle.signParams = params;
  }

  isDetached(): boolean {
    const { data, isDetached, policies } = this.handle;
    return data ? isDetached : (policies & DETACHED) !== 0;
  }

  /** Releases the document. It must be loaded or set again before the next operation. */
  freeContent(): void {
    const { handle } = this;
    this.record = undefined;
    handle.content = undefined;
    handle.data &&= { ...handle.data, content: undefined };
  }

  signers(): SignerCollection;
  signers(index: number): Signer;
  signers(index?: number): SignerCollection | Signer {
    const { signers } = this.handle;
    return index === undefined ? new SignerCollection(signers) : Signer.wrap(signers[index]);
  }

  certificates(): CertificateCollection;
  certificates(index: number): Certificate;
  certificates(index?: number): CertificateCollection | Certificate {
    const companions = (this.handle.data?.certificates ?? []).map(parseCertificate);
    const handles = companions.map((data) => ({ data, companions }));
    return index === undefined ? new CertificateCollection(handles) : Certificate.wrap(handles[index]);
  }

  loadAsync(path: string, _format: DataFormat | undefined, callback: Callback): void {
    runWithCallback(async () => this.take(await readCertificates(await runInThread('read', path))), callback);
  }

  importAsync(bytes: Uint8Array, _format: DataFormat | undefined, callback: Callback): void {
    runWithCallback(
      async () => this.take(await readCertificates(await runInThread('read', Uint8Array.from(bytes)))),
      callback,
    );
  }

  saveAsync(path: string, format: DataFormat, callback: Callback): void {
    runWithCallback(async () => {
      await runInThread('write', { signedData: this.data, target: path, encoding: encodingOf(format) });
      log('info', `Saved the signature ${path}`);
    }, callback);
  }

  /** Returns the signature as bytes. Not for signatures with a large document inside, as all of it is held in memory. */
  export(format: DataFormat = DataFormat.DER): Uint8Array {
    return encodeSignedData(this.data, encodingOf(format));
  }

  signAsync(certificate: Certificate, callback: Callback, services = new ServiceCircuitBreaker()): void {
    runWithCallback(async () => {
      const message = this.signMessage(certificate);
      try {
        this.take(
          message.stamps
            ? await services.ask((signal) => runInThread('sign', message, signal))
            : await runInThread('sign', message),
        );
      } finally {
        message.pkcs8.fill(0);
      }
    }, callback);
  }

  sign(certificate: Certificate): void {
    const message = this.signMessage(certificate);
    try {
      this.take(message.stamps ? runBlocking('sign', message) : signNow(message));
    } finally {
      message.pkcs8.fill(0);
    }
  }

  /** Checks `signer`, or else all signers. The result is false if there are none. */
  verifyAsync(callback: Callback<boolean>, signer?: Signer): void {
    runWithCallback(async () => {
      const { signers } = this.handle;
      const wanted = signer ? [signer.handle] : signers;
      const checks = await Promise.all(wanted.map((handle) => this.check(handle)));
      return checks.length > 0 && checks.every(Boolean);
    }, callback);
  }

  private async check(handle: SignerHandle): Promise<boolean> {
    const { certificate, info } = handle;
    if (!certificate) throw new Error('Не найден сертификат подписчика');
    const { digests } = this.handle;
    const given = this.data.content ?? this.handle.content;
    const content = given && (await pinned(given));
    // `mark` is the key of the cached digest. If signers are checked one after another, only the first check reads the document.
    const state = info.signedAttributes && content && 'state' in content ? content.state : undefined;
    const mark = state && `${state} ${info.digestAlgorithm}`;
    handle.check = await runInThread('verify', {
      contentType: this.data.contentType,
      signer: Uint8Array.from(info.raw),
      certificate: certificate.der,
      content: (mark && digests.get(mark)) || content,
    });
    if (mark && handle.check.state === 'valid') digests.set(mark, signedDigest(info));
    const name = certificate.subjectFriendlyName;
    log('info', `Checked the signature of ${name}: ${JSON.stringify(handle.check)}`);
    if (handle.check.state === 'noContent') throw new Error('Не найдено подписанное содержимое');
    return handle.check.state === 'valid';
  }

  /**
   * Whether the document has the digest that each signer has signed. Needs no certificates and checks no signatures. Signers
   * without a signed digest or with an unknown hash algorithm are ignored.
   */
  async isContentOfAll(): Promise<boolean> {
    const content = this.data.content ?? this.handle.content;
    if (!content) throw new Error('Не найдено подписанное содержимое');
    const signers = membersOf(this.signers()).filter(({ contentDigest }) => contentDigest !== undefined);
    const digests = new Map<string, string>();
    for (const algorithm of new Set(signers.map((signer) => signer.signatureDigestAlgorithm))) {
      const digest = await runInThread('digest', { content, algorithm });
      if (digest) digests.set(algorithm, toHex(digest));
    }
    return signers.every(
      ({ signatureDigestAlgorithm: algorithm, contentDigest }) =>
        (digests.get(algorithm) ?? contentDigest) === contentDigest,
    );
  }

  /** Writes the document of an attached signature to a file. Fails if `content` was read or set, as the caller then has it. */
  writeContent(path: string, callback: Callback): void {
    if (this.record || this.isDetached()) return callback('Content is detached');
    runWithCallback(() => runInThread('writeContent', { signedData: this.data, target: path }), callback);
  }

  private get data(): SignedDataRecord {
    if (!this.handle.data) throw new Error('There is no signature yet');
    return this.handle.data;
  }

  private take(data: SignedDataRecord): void {
    const { handle } = this;
    handle.data = data;
    handle.isDetached = data.content === undefined;
    handle.signers = data.signers.map(
      (_, index) => new SignerHandle(data, index, () => data.content ?? handle.content),
    );
  }

  private signMessage(certificate: Certificate): SignMessage {
    const { data: signedData, content, policies, signParams } = this.handle;
    log('info', `Signing with the certificate of ${certificate.subjectFriendlyName}`);
    return prepareSigning({
      signedData,
      content,
      detached: (policies & DETACHED) !== 0,
      withoutAttributes: (policies & NO_ATTRIBUTES) !== 0,
      certificate: certificate.data,
      stamps: toTimestampOptions(signParams),
    });
  }
}
