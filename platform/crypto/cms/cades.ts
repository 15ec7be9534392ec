import type { Content, Encoding } from './content';
import type { SignedData, SignRequest } from './signedData';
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

export interface StampCheckRequest {
  readonly signedData: SignedData;
  readonly signer: SignerInfo;
  readonly kind: StampKind;
  readonly token: Uint8Array;
  /** Of a detached signature; only stamps on the content and archive stamps need it. */
  readonly content?: Content;
}

/** Whether the token's imprint is that of this very signature; its own signature is checked in trust/. */
export function stampMatches(request: StampCheckRequest): boolean {
  throw new Error(`not yet: ${typeof request}`);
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

/** The network services of the higher levels, handed in by the caller. */
export interface CadesServices {
  /** A time-stamp token (DER) over the digest. */
  stamp(digestAlgorithm: string, digest: Uint8Array): Promise<Uint8Array>;
  /** Chain and proof of its validity for the signer's certificate (DER), or for a service's. */
  evidence(certificate: Uint8Array, carried: readonly Uint8Array[]): Promise<Evidence>;
}

export type Extras =
  | { readonly level: 'T' | 'XLT1' | 'A' }
  /** Plain time stamps, as asked. */
  | { readonly level: 'BES'; readonly stampContent: boolean; readonly stampSignature: boolean };

export function signWithStamps(
  request: SignRequest,
  extras: Extras,
  services: CadesServices,
): Promise<SignedData> {
  return Promise.reject(new Error(`not yet: ${typeof request} ${extras.level} ${typeof services}`));
}

/** Signs and writes in one pass over the content: the fastest road for large attached files. */
export function signToFile(
  request: SignRequest,
  target: string,
  encoding: Encoding,
  more?: { readonly extras: Extras; readonly services: CadesServices },
): Promise<SignedData> {
  return Promise.reject(new Error(`not yet: ${typeof request} ${target} ${encoding} ${typeof more}`));
}
