import type { PkiItem } from './pkiItem';

/** What came of signing a few bytes with a certificate's private key. */
export interface KeyTestResult {
  readonly certificate: PkiItem;
  readonly success: boolean;
  /** The user closed the provider's prompt. */
  readonly cancel: boolean;
}

export interface CertificateExportParams {
  readonly certificate: PkiItem;
  /** "BASE-64" makes a PEM file, anything else a DER file. */
  readonly encodingType?: string;
  /** Writes a PKCS#12 file with the private key under `password`. */
  readonly exportPrivateKey?: boolean;
  readonly password?: string;
}

export interface CertificateImportParams {
  readonly path?: string;
  /**
   * A store, or the section on the screen: "MyAll" stands for MY, "CaAndRoot" for ROOT or CA. A section that is no
   * store takes the certificate into the store that fits it.
   */
  readonly store?: string;
  /** Proposes the store that fits when the one asked for does not, instead of importing. */
  readonly getBestStore?: boolean;
  /** Of a PKCS#12 file; an empty text is a password too. */
  readonly password?: string;
}

export type BestStore = 'MY' | 'AddressBook' | 'ROOT' | 'CA';

/** `success` tells them apart; `bestStore` is a proposal, its absence asks for the password of a PKCS#12 file. */
export type CertificateImportResult =
  | {
      readonly success: true;
      readonly itemType: 'cer' | 'crl' | 'pfx';
      /** Subject of the certificate, or issuer of the revocation list. */
      readonly certificate?: string;
      readonly hash?: string;
    }
  | { readonly success: false; readonly path: string; readonly bestStore?: BestStore };
