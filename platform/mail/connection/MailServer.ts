import { contextWith } from '../../http/connection';

/** Where a mail server is, who logs in there, and how the connection is protected. */
export interface MailServer {
  readonly hostname: string;
  readonly port: number;
  readonly username: string;
  readonly password: string;
  readonly connectionType: 'ConnectionTypeClear' | 'ConnectionTypeStartTLS' | 'ConnectionTypeTLS';
  /** Off: any certificate of the server will do. */
  readonly checkCertificateEnabled: boolean;
  /** TLS with the national suites alone. */
  readonly strictZode: boolean;
  /** PEM texts trusted besides the well-known authorities; with `strictZode` they alone count. */
  readonly trustedRoots: readonly string[];
}

/** How long a server may be silent before the session gives up. */
export interface MailPatience {
  readonly connectMs: number;
  readonly greetingMs: number;
  /** Once the session speaks, also in the middle of a letter. */
  readonly silenceMs: number;
}

export const PATIENCE: MailPatience = { connectMs: 15_000, greetingMs: 15_000, silenceMs: 60_000 };

/** What Node.js is told about ordinary TLS. */
export const tlsOptions = ({ checkCertificateEnabled, trustedRoots }: MailServer) => ({
  rejectUnauthorized: checkCertificateEnabled,
  secureContext: contextWith(trustedRoots),
});
