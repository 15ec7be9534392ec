import type { HashName } from '../algorithms/hash';
import type { CertificateData } from '../x509/certificate';
import type { SendRequest, ServiceConnection } from './http';

export interface TimeStampToken {
  /** The token as it stands in a signature: a ContentInfo with signed data. */
  readonly der: Uint8Array;
  readonly time: Date;
  readonly serialBytes: Uint8Array;
  readonly policy: string;
  readonly hashOid: string;
  readonly digest: Uint8Array;
  readonly accuracy?: { readonly seconds: number; readonly millis: number; readonly micros: number };
  readonly ordering: boolean;
  readonly nonce?: bigint;
  /** The service's name as the token gives it, in the text form of certificate names. */
  readonly tsaName?: string;
  readonly certificates: readonly CertificateData[];
}

export type TimeStampVerdict =
  | { readonly state: 'valid'; readonly service: CertificateData }
  | { readonly state: 'invalid'; readonly reason: TimeStampRefusal };

export type TimeStampRefusal =
  'otherData' | 'unknownHash' | 'serviceNotFound' | 'serviceNotEntitled' | 'serviceExpired' | 'badSignature';

export declare function buildTimeStampRequest(p: {
  hash: HashName;
  digest: Uint8Array;
  nonce?: bigint;
  policy?: string;
  /** Whether the token shall carry the service's certificate; true when not given. */
  withCertificate?: boolean;
}): Uint8Array;

export declare function parseTimeStampResponse(der: Uint8Array): {
  readonly status: number;
  readonly statusText: string;
  readonly failInfo?: number;
  readonly token?: TimeStampToken;
};

export declare function parseTimeStampToken(der: Uint8Array): TimeStampToken;

/**
 * The token's signature, its imprint and its service's usage. Whether the service is trusted is a question for
 * `validateChain` with the purpose "timeStamping" at the token's time.
 */
export declare function verifyTimeStamp(p: {
  token: TimeStampToken;
  /** The stamped bytes, or their digest by the hash that the token names. */
  stamped: Uint8Array | ((hash: HashName) => Uint8Array);
  /** More certificates among which the service's may be. */
  certificates?: readonly CertificateData[];
}): TimeStampVerdict;

/** Obtains a token for a digest; fails unless it verifies and answers this very request. */
export declare function requestTimeStamp(p: {
  service: ServiceConnection;
  hash: HashName;
  digest: Uint8Array;
  send?: SendRequest;
}): Promise<TimeStampToken>;
