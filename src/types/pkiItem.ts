import type { Moment } from './fileInfo';

export type StoreCategory = 'MY' | 'ROOT' | 'CA' | 'AddressBook' | 'Request';

/**
 * A certificate or revocation list as it travels between processes and into settings.
 * Records with equal `hash` stand for the same object; one that carries `x509` is resolved from that text.
 */
export interface PkiItem {
  /** SHA-1 thumbprint, 40 lower-case hexadecimal digits. */
  readonly hash?: string;
  readonly id?: string;
  readonly type?: 'CERTIFICATE' | 'CRL';
  readonly format?: string;
  readonly category?: StoreCategory;
  readonly provider?: string;
  /** The item's place in the provider's store, handed back unchanged. */
  readonly uri?: string;
  /** Not empty when the private key is in a key container. */
  readonly key?: string;
  readonly subjectName?: string;
  readonly subjectFriendlyName?: string;
  readonly issuerName?: string;
  readonly issuerFriendlyName?: string;
  readonly organizationName?: string;
  readonly serial?: string;
  readonly notBefore?: Moment;
  readonly notAfter?: Moment;
  /** Dotted object identifiers. */
  readonly signatureAlgorithm?: string;
  readonly signatureDigestAlgorithm?: string;
  readonly publicKeyAlgorithm?: string;
  /** Whether the certificate's chain was found valid; absent as long as nobody has checked it. */
  readonly status?: boolean;
  /** Why `status` is false, in one sentence for the user: shown only, never stored or sent to a service. */
  readonly reason?: string;
  /** An authority was out of reach or is late: `status` may soon be another one, and is to be asked for again. Never stored, either. */
  readonly isUnanswered?: boolean;
  /** Nobody can tell whether the certificate was revoked: `status` is false for that alone. */
  readonly isUnproven?: boolean;
  /**
   * On the signer of a letter whose `status` is false: it was true before. The letter was there then, and is good again when its authority is
   * trusted again, also if the certificate has expired in the meantime.
   */
  readonly wasValid?: boolean;
  /** It was revoked, or one of its issuers, whatever else is wrong with it. Never stored. */
  readonly isRevoked?: boolean;
  /** Its key was issued for other uses, such as signatures: nothing can be encrypted for it. Never stored. */
  readonly isNotForEncryption?: boolean;
  readonly isSelfSigned?: boolean;
  readonly eku?: readonly string[];
  readonly verified?: boolean;
  readonly encrypted?: boolean;
  /** The certificate's own text in Base64, with or without marker lines. */
  readonly x509?: string;
  /** Such texts of authorities that came with it. They help to find its issuers, and are never trusted for it. Never stored. */
  readonly issuers?: readonly string[];

  readonly lastUpdate?: Moment;
  readonly nextUpdate?: Moment;
  readonly crlNumber?: string;
  readonly authorityKeyid?: string;
  readonly statusCRL?: boolean | number;
}
