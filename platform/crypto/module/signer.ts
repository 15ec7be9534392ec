import { octetsOf } from '../asn1/ber';
import { toHex } from '../bytes';
import { cadesLevel, stampsOf, type StampKind } from '../cms/cades';
import type { Content } from '../cms/content';
import { findSignerCertificate, type SignerCheck } from '../cms/verifySigner';
import type { SignedData } from '../cms/signedData';
import { AttributeOid, attributesOf, valuesOf, type SignerInfo } from '../cms/signerInfo';
import { chainOf } from '../provider/chainCheck';
import { isProviderReady, provider } from '../provider/provider';
import { checkSignerTrust, readEvidence, type SignerTrust } from '../provider/signerTrust';
import { parseTimeStampToken } from '../trust/timeStamp';
import type { CertificateData } from '../x509/certificate';
import { cacheGetter } from '../x509/lazy';
import { BaseObject } from './baseObject';
import { Certificate } from './certificate';
import { CertificateCollection } from './collections';
import { CadesType, StampType } from './enums';
import { OCSP } from './ocsp';
import { TSP } from './tsp';

/** One signer of a signature that is loaded or made; all views of the signer share it. */
export class SignerHandle {
  /** Set by whoever found the certificate elsewhere: it alone then counts for the check. */
  chosen: CertificateData | undefined;
  /** The outcome of the last check, with the reason of a refusal. */
  check: SignerCheck | undefined;

  constructor(
    readonly signedData: SignedData,
    readonly index: number,
    /** What the signature covers, as far as it is at hand by now. */
    readonly content: () => Content | undefined,
  ) {}

  get info(): SignerInfo {
    return this.signedData.signers[this.index]!;
  }

  get evidence() {
    return cacheGetter(this, 'evidence', readEvidence(this.signedData, this.info));
  }

  /** The certificate that the signature carries for this signer. */
  get carried(): CertificateData | undefined {
    return cacheGetter(this, 'carried', findSignerCertificate(this.signedData, this.info));
  }

  /** The one certificate whose chain is shown and whose key has to verify the signature. */
  get certificate(): CertificateData | undefined {
    if (this.chosen ?? this.carried) return this.chosen ?? this.carried;
    const stored = isProviderReady() ? provider().stores.items() : [];
    const known = stored.flatMap((item) => (item.stored.type === 'CERTIFICATE' ? [item.stored.object] : []));
    return findSignerCertificate(this.signedData, this.info, known);
  }
}

const KINDS: Readonly<Record<StampType, StampKind>> = {
  [StampType.stContent]: 'content',
  [StampType.stSignature]: 'signature',
  [StampType.stEscStamp]: 'evidence',
  [StampType.stArchive]: 'archive',
};

const CADES_TYPES = {
  none: 0,
  BES: 0,
  T: CadesType.ctCadesT,
  XLT1: CadesType.ctCadesXLT1,
  A: CadesType.ctCadesA,
} as const;

/** One signer of signed data. */
export class Signer extends BaseObject<SignerHandle> {
  get index(): number {
    return this.handle.index;
  }

  /** The signer's certificate when the signature carries it or when one was chosen. */
  get certificate(): Certificate | undefined {
    return this.withCompanions(this.handle.chosen ?? this.handle.carried);
  }

  /** Names the certificate found elsewhere; the signature then has to verify with exactly this one. */
  set certificate(certificate: Certificate | undefined) {
    this.handle.chosen = certificate?.data;
  }

  /** The certificate by which the signer is checked: the provider's stores count when the signature carries none. */
  findCertificate(): Certificate | undefined {
    return this.withCompanions(this.handle.certificate);
  }

  private withCompanions(data: CertificateData | undefined): Certificate | undefined {
    return data && new Certificate({ data, companions: this.handle.evidence.certificates });
  }

  get issuerName(): string {
    return this.handle.info.issuerName;
  }

  get serialNumber(): string {
    return this.handle.info.serial;
  }

  get signingTime(): Date | undefined {
    return this.handle.info.signingTime;
  }

  get signatureDigestAlgorithm(): string {
    return this.handle.info.digestAlgorithm;
  }

  /** The digest that stands under the signature names what was signed; absent without signed attributes. */
  get contentDigest(): string | undefined {
    const [attribute] = attributesOf(this.handle.info.signedAttributes, AttributeOid.messageDigest);
    const value = attribute && valuesOf(attribute)[0];
    return value && toHex(octetsOf(value));
  }

  get signatureAlgorithm(): string {
    return this.handle.info.signatureAlgorithm.oid;
  }

  get isCades(): boolean {
    return cadesLevel(this.handle.info) !== 'none';
  }

  /** 0 for CAdES-BES. */
  get cadesType(): CadesType | 0 {
    return CADES_TYPES[cadesLevel(this.handle.info)];
  }

  get certificateValues(): CertificateCollection {
    const companions = this.handle.evidence.certificates;
    return new CertificateCollection(companions.map((data) => ({ data, companions })));
  }

  /** What the signature carries of an OCSP service about the signer's certificate. */
  get ocspResp(): OCSP | undefined {
    const { evidence, certificate } = this.handle;
    const subject = certificate && { certificate, issuer: issuerOf(certificate, evidence.certificates) };
    return evidence.ocspResponses
      .map((answer) => new OCSP({ status: 0, answer, subject, evidence }))
      .find((response) => response.speaksAboutSubject);
  }

  timestamps(type: StampType): TSP[] {
    const { handle } = this;
    if (typeof type !== 'number') throw new TypeError('Signer::timestamps: Wrong input param');
    const kind = KINDS[type];
    if (!kind) return [];
    const place = () => ({
      signedData: handle.signedData,
      signer: handle.info,
      kind,
      content: handle.content(),
    });
    const { evidence } = handle;
    return stampsOf(handle.info, kind).map(
      (der) => new TSP({ token: parseTimeStampToken(der), place, evidence }),
    );
  }

  /** The outcome of the last check of this signer, with the reason of a refusal. */
  get lastCheck(): SignerCheck | undefined {
    return this.handle.check;
  }

  /**
   * Whether the signer's certificate is to be trusted for this signature, as of the moment that a trusted time stamp
   * proves, else as of now.
   */
  async checkTrust(): Promise<SignerTrust> {
    const { signedData, info: signer, certificate } = this.handle;
    if (!certificate) throw new Error('Не найден сертификат подписчика');
    return checkSignerTrust({ signedData, signer, certificate, content: this.handle.content() });
  }
}

function issuerOf(
  certificate: CertificateData,
  companions: readonly CertificateData[],
): CertificateData | undefined {
  try {
    return chainOf({ certificate, companions })[1];
  } catch {
    return undefined;
  }
}

export class SignerCollection extends BaseObject<readonly SignerHandle[]> {
  get length(): number {
    return this.handle.length;
  }

  items(index: number): Signer {
    return Signer.wrap(this.handle[index]);
  }
}
