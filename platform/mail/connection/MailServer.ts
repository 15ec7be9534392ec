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
export interface MailTimeouts {
  readonly connectMs: number;
  readonly greetingMs: number;
  /** Once the session speaks, also in the middle of a letter. */
  readonly silenceMs: number;
  /** Once it has got a whole letter: it may look for viruses first, and who gives up too early sends the letter twice. */
  readonly acceptanceMs: number;
}

export const DEFAULT_MAIL_TIMEOUTS: MailTimeouts = {
  connectMs: 15_000,
  greetingMs: 15_000,
  silenceMs: 60_000,
  // RFC 5321, 4.5.3.2.6.
  acceptanceMs: 600_000,
};

/** What Node.js is told about ordinary TLS. */
export const tlsOptions = ({ checkCertificateEnabled, trustedRoots }: MailServer) => ({
  rejectUnauthorized: checkCertificateEnabled,
  secureContext: contextWith(trustedRoots),
});
