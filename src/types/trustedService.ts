import type { PkiItem } from './pkiItem';

/** A web service that the user has allowed to send commands. */
export interface TrustedServiceRecord {
  readonly id?: number;
  /** Origin of the web service, such as "https://example.org". */
  readonly name: string;
  /** TLS certificate of the service. `status` is true if the last connection was secure. */
  readonly certificate?: PkiItem;
  /** TLS certificate of the service first, then its issuers, as sent by the server. */
  readonly chain?: readonly PkiItem[];
  /** TLS certificate of the service, as PEM text. */
  readonly certificateX509?: string;
  readonly signCertificate?: PkiItem | null;
  readonly archivedCopy?: boolean;
  readonly diagnosticBackgroundMode?: boolean;
  readonly verifySignBackgroundMode?: boolean;
}
