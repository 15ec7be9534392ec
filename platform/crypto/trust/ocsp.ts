import type { HashName } from '../algorithms/hash';
import type { CertificateData } from '../x509/certificate';
import type { SendRequest, ServiceConnection } from './http';

/** RFC 6960, 4.2.1: why a responder gave no answer; 0 when it gave one. */
export type OcspResponseStatus = 0 | 1 | 2 | 3 | 5 | 6;

/** What the responder says about one certificate. */
export interface OcspEntry {
  readonly hash: HashName | undefined;
  readonly issuerNameHash: Uint8Array;
  readonly issuerKeyHash: Uint8Array;
  readonly serialBytes: Uint8Array;
  readonly status: 'good' | 'revoked' | 'unknown';
  readonly revokedAt?: Date;
  readonly reason?: number;
  readonly thisUpdate: Date;
  readonly nextUpdate?: Date;
}

/** A signed answer, the BasicOCSPResponse that signatures also keep as evidence. */
export interface OcspAnswer {
  /** The BasicOCSPResponse. */
  readonly der: Uint8Array;
  readonly responder: { readonly name: Uint8Array } | { readonly keyHash: Uint8Array };
  readonly producedAt: Date;
  readonly entries: readonly OcspEntry[];
  readonly nonce?: Uint8Array;
  readonly signatureAlgorithm: { readonly oid: string; readonly parameters?: Uint8Array };
  readonly certificates: readonly CertificateData[];
}

export type OcspVerdict =
  | { readonly state: 'good'; readonly entry: OcspEntry; readonly responder: CertificateData }
  | { readonly state: 'revoked'; readonly entry: OcspEntry; readonly responder: CertificateData }
  | { readonly state: 'unknown'; readonly entry: OcspEntry; readonly responder: CertificateData }
  | { readonly state: 'refused'; readonly reason: OcspRefusal };

export type OcspRefusal =
  | 'otherCertificate'
  | 'responderNotFound'
  | 'responderNotEntitled'
  | 'responderExpired'
  | 'responderRevoked'
  | 'badSignature'
  | 'wrongNonce'
  | 'notYetValid'
  | 'stale'
  | 'unknownCriticalExtension';

export interface OcspCheck {
  readonly answer: OcspAnswer;
  readonly certificate: CertificateData;
  readonly issuer: CertificateData;
  /** The moment for which the status is asked. */
  readonly time: Date;
  /** The moment of the check, when `time` lies in the past. */
  readonly now?: Date;
  /** The nonce of the request; an answer with another one is refused. */
  readonly nonce?: Uint8Array;
  /** More certificates among which the responder's may be. */
  readonly certificates?: readonly CertificateData[];
}

export declare function buildOcspRequest(p: {
  certificate: CertificateData;
  issuer: CertificateData;
  hash?: HashName;
  nonce?: Uint8Array;
}): Uint8Array;

/** Reads an OCSPResponse or a bare BasicOCSPResponse; `answer` is there when the status is 0. */
export declare function parseOcspResponse(der: Uint8Array): {
  readonly status: OcspResponseStatus;
  readonly answer?: OcspAnswer;
};

/** The responder's certificate among those of the answer and the given ones. */
export declare function findResponder(
  answer: OcspAnswer,
  certificates?: readonly CertificateData[],
): CertificateData | undefined;

/** Only the signature, by exactly this certificate's key; says nothing about its right to answer. */
export declare function verifyOcspSignature(answer: OcspAnswer, responder: CertificateData): boolean;

/** Everything: signature, right of the responder, this certificate, freshness, nonce. */
export declare function checkOcspAnswer(check: OcspCheck): OcspVerdict;

/** Asks the service (the certificate's own addresses when none is given); fails unless the answer holds. */
export declare function requestOcsp(p: {
  certificate: CertificateData;
  issuer: CertificateData;
  service?: ServiceConnection;
  now: Date;
  send?: SendRequest;
}): Promise<{ readonly answer: OcspAnswer; readonly verdict: OcspVerdict }>;
