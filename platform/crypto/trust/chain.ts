import type { CertificateData } from '../x509/certificate';
import type { RevocationListData } from '../x509/revocationList';
import type { OcspAnswer } from './ocsp';

/** What can be wrong with one certificate of a chain. */
export type ChainFault =
  | 'notYetValid'
  | 'expired'
  | 'badSignature'
  | 'issuerNotFound'
  | 'untrustedRoot'
  | 'notAuthority'
  | 'pathTooLong'
  | 'badUsage'
  | 'nameNotAllowed'
  | 'unknownCriticalExtension'
  | 'revoked'
  | 'revocationUnknown';

export type ChainPurpose = 'any' | 'signing' | 'timeStamping' | 'ocspSigning';

/** One certificate of the chain with all that is wrong with it; an empty list when nothing is. */
export interface ChainLink {
  readonly certificate: CertificateData;
  readonly faults: readonly ChainFault[];
  readonly revokedAt?: Date;
}

/** `links` begin with the certificate that was asked about; the last one of a valid chain is a trusted root. */
export type ChainResult =
  | { readonly state: 'valid'; readonly links: readonly ChainLink[] }
  | { readonly state: 'invalid'; readonly reason: ChainFault; readonly links: readonly ChainLink[] };

export interface ChainQuestion {
  readonly certificate: CertificateData;
  readonly intermediates: readonly CertificateData[];
  /** The certificates that the user trusts; those that do not sign themselves are never an anchor. */
  readonly roots: readonly CertificateData[];
  readonly revocationLists?: readonly RevocationListData[];
  readonly ocspResponses?: readonly OcspAnswer[];
  /** The moment at which the certificate has to be valid. */
  readonly time: Date;
  /** The moment of the check when `time` lies in the past: later revocation data count as well. */
  readonly now?: Date;
  readonly purpose?: ChainPurpose;
  /** Whether a certificate without usable revocation data is a fault; "required" when not given. */
  readonly revocation?: 'required' | 'whenKnown' | 'ignored';
}

/** The certificate first, then its issuers; ends before a root when an issuer is missing. */
export declare function buildChain(
  certificate: CertificateData,
  stores: { intermediates: readonly CertificateData[]; roots: readonly CertificateData[] },
): CertificateData[];

export declare function validateChain(question: ChainQuestion): ChainResult;
