import type { HashName } from '../algorithms/hash';
import type { SendRequest, ServiceConnection } from '../trust/http';
import type { TimeStampVerdict } from '../trust/timeStamp';
import type { CertificateData } from '../x509/certificate';
import type { RevocationListData } from '../x509/revocationList';
import type { Content } from './content';
import type { SignRequest } from './sign';
import type { SignedData } from './signedData';
import type { SignerInfo } from './signerInfo';

/** BES has the signing-certificate attribute and nothing more; 'none' is plain CMS. */
export type CadesLevel = 'none' | 'BES' | 'T' | 'XLT1' | 'A';

export function cadesLevel(signer: SignerInfo): CadesLevel {
  throw new Error(`not yet: ${typeof signer}`);
}

/** What a time stamp covers: the content, the signature value, the evidence, or everything. */
export type StampKind = 'content' | 'signature' | 'evidence' | 'archive';

/** The signer's time-stamp tokens of one kind (DER), in the order of the file. */
export function stampsOf(signer: SignerInfo, kind: StampKind): Uint8Array[] {
  throw new Error(`not yet: ${typeof signer} ${kind}`);
}

export interface StampQuestion {
  readonly signedData: SignedData;
  readonly signer: SignerInfo;
  readonly kind: StampKind;
  readonly token: Uint8Array;
  /** Of a detached signature; only stamps on the content and archive stamps need it. */
  readonly content?: Content;
}

/** The token's own signature and usage, and that it stamps this very signature. */
export function checkStamp(question: StampQuestion): TimeStampVerdict {
  throw new Error(`not yet: ${typeof question}`);
}

/** The evidence that a signer of level XLT1 or A carries, as DER. */
export interface Evidence {
  readonly certificates: readonly Uint8Array[];
  /** BasicOCSPResponse, without the outer response with its status. */
  readonly ocspResponses: readonly Uint8Array[];
  readonly revocationLists: readonly Uint8Array[];
}

export function evidenceOf(signer: SignerInfo): Evidence {
  throw new Error(`not yet: ${typeof signer}`);
}

/** The stamps and evidence that a new signature shall get, and who gives them. */
export interface StampOrder {
  /** Every level from T upwards brings its own stamps. */
  readonly level: 'BES' | 'T' | 'XLT1' | 'A';
  readonly stampContent?: boolean;
  readonly stampSignature?: boolean;
  readonly timeStampService: ServiceConnection;
  /** Without it the certificate's own addresses are asked. */
  readonly ocspService?: ServiceConnection;
  readonly stampHash?: HashName;
  /** For the chains of the evidence. */
  readonly intermediates: readonly CertificateData[];
  readonly roots: readonly CertificateData[];
  readonly revocationLists?: readonly RevocationListData[];
  readonly send?: SendRequest;
}

export function signWithStamps(request: SignRequest, order: StampOrder): Promise<SignedData> {
  return Promise.reject(new Error(`not yet: ${typeof request} ${order.level}`));
}

/** Adds an archive stamp to a signer, as is due before the algorithms of the last one grow weak. */
export function addArchiveStamp(
  question: Omit<StampQuestion, 'kind' | 'token'>,
  order: StampOrder,
): Promise<SignedData> {
  return Promise.reject(new Error(`not yet: ${typeof question} ${order.level}`));
}
