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

/** The state of one signer, shared by all `Signer` objects for it. */
export class SignerHandle {
  /** Set by the caller, so that the signature is checked with exactly the certificate that is shown to the user. */
  chosen: CertificateData | undefined;
  /** Result of the last check, with the reason if it failed. */
  check: SignerCheck | undefined;

  constructor(
    readonly signedData: SignedData,
    readonly index: number,
    /** Returns the signed document. Undefined if the signature is detached and no document was set. */
    readonly content: () => Content | undefined,
  ) {}

  get info(): SignerInfo {
    return this.signedData.signers[this.index]!;
  }

  get evidence() {
    return cacheGetter(this, 'evidence', readEvidence(this.signedData, this.info));
  }

  /** The signer's certificate, if the signature contains it. */
  get carried(): CertificateData | undefined {
    return cacheGetter(this, 'carried', findSignerCertificate(this.signedData, this.info));
  }

  /** The certificate whose chain is shown to the user and whose key must verify the signature. */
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

export class Signer extends BaseObject<SignerHandle> {
  get index(): number {
    return this.handle.index;
  }

  /** The certificate that was set, or else the one in the signature. */
  get certificate(): Certificate | undefined {
    return this.withCompanions(this.handle.chosen ?? this.handle.carried);
  }

  /** Sets the certificate that is shown to the user. The signature must then verify with exactly this one. */
  set certificate(certificate: Certificate | undefined) {
    this.handle.chosen = certificate?.data;
  }

  /** Returns the certificate that was set or is in the signature, or else one from the provider's stores. */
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

  /** The digest of the document that this signer has signed, in hexadecimal. Undefined without signed attributes. */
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

  /** 0 for CAdES-BES and for plain CMS. */
  get cadesType(): CadesType | 0 {
    return CADES_TYPES[cadesLevel(this.handle.info)];
  }

  get certificateValues(): CertificateCollection {
    const companions = this.handle.evidence.certificates;
    return new CertificateCollection(companions.map((data) => ({ data, companions })));
  }

  /** The OCSP response for the signer's certificate, if the signature contains one. */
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

  /** Result of the last check of this signer, with the reason if it failed. */
  get lastCheck(): SignerCheck | undefined {
    return this.handle.check;
  }

  /** Checks whether the signer's certificate is trusted, as of the time that a trusted time stamp proves, or else as of now. */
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
