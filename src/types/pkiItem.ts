import type { DateOrIso } from './fileInfo';

export type StoreCategory = 'MY' | 'ROOT' | 'CA' | 'AddressBook' | 'Request';

/**
 * A certificate or CRL, as it is sent between processes and stored in settings. It is found in the store by `hash`, unless `x509`
 * contains the certificate itself.
 */
export interface PkiItem {
  /** SHA-1 thumbprint, 40 lower-case hexadecimal digits. */
  readonly hash?: string;
  readonly id?: string;
  readonly type?: 'CERTIFICATE' | 'CRL';
  readonly format?: string;
  readonly category?: StoreCategory;
  readonly provider?: string;
  /** Location in the store of the crypto provider. Opaque: pass it back unchanged. */
  readonly uri?: string;
  /** Not empty if the private key is in a key container. */
  readonly key?: string;
  readonly subjectName?: string;
  readonly subjectFriendlyName?: string;
  readonly issuerName?: string;
  readonly issuerFriendlyName?: string;
  readonly organizationName?: string;
  readonly serial?: string;
  readonly notBefore?: DateOrIso;
  readonly notAfter?: DateOrIso;
  /** The algorithms are OIDs in dotted form. */
  readonly signatureAlgorithm?: string;
  readonly signatureDigestAlgorithm?: string;
  readonly publicKeyAlgorithm?: string;
  /** Whether the certificate chain is valid; undefined if it was not checked yet. */
  readonly status?: boolean;
  /** Why `status` is false, as a sentence for the user. Never stored or sent to web services. */
  readonly reason?: string;
  /** A CA did not answer in time, so `status` may change and must be checked again later. Never stored. */
  readonly isUnanswered?: boolean;
  /** `status` is false only because the certificate could not be checked: its revocation status is unknown, or it must be imported. */
  readonly isUnproven?: boolean;
  /**
   * Signers of letters only: `status` is false now, but was true in an earlier check. If the CA becomes trusted again, the signer
   * is valid again, even if the certificate has expired since.
   */
  readonly wasValid?: boolean;
  /** The certificate or one of its issuers was revoked. Never stored. */
  readonly isRevoked?: boolean;
  /** The key usage of the certificate does not allow encryption. Never stored. */
  readonly isNotForEncryption?: boolean;
  readonly isSelfSigned?: boolean;
  readonly eku?: readonly string[];
  readonly verified?: boolean;
  readonly encrypted?: boolean;
  /** The certificate in Base64, with or without PEM header and footer lines. */
  readonly x509?: string;
  /**
   * CA certificates that came with this one, in the format of `x509`. They help to build the chain, but are not trusted
   * themselves. Never stored.
   */
  readonly issuers?: readonly string[];

  readonly lastUpdate?: DateOrIso;
  readonly nextUpdate?: DateOrIso;
  readonly crlNumber?: string;
  readonly authorityKeyid?: string;
  readonly statusCRL?: boolean | number;
}
