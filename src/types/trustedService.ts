import type { PkiItem } from './pkiItem';

/** A web service that the user has allowed to ask for signatures. */
export interface TrustedServiceRecord {
  readonly id?: number;
  /** Origin of the web service. */
  readonly name: string;
  /** Valid when the last connection to the service was protected. */
  readonly certificate?: PkiItem;
  /** The certificate first, then its issuers as the server has sent them. */
  readonly chain?: readonly PkiItem[];
  /** The service's TLS certificate, PEM. */
  readonly certificateX509?: string;
  readonly signCertificate?: PkiItem | null;
  readonly archivedCopy?: boolean;
  readonly diagnosticBackgroundMode?: boolean;
  readonly verifySignBackgroundMode?: boolean;
}
