import { contextWith } from '../../http/connection';

export interface MailServer {
  readonly hostname: string;
  readonly port: number;
  readonly username: string;
  readonly password: string;
  readonly connectionType: 'ConnectionTypeClear' | 'ConnectionTypeStartTLS' | 'ConnectionTypeTLS';
  /** If false, any certificate of the server is accepted. */
  readonly checkCertificateEnabled: boolean;
  /** Allows only TLS with the Russian ZODE algorithms. */
  readonly strictZode: boolean;
  /** CA certificates (PEM), trusted in addition to the well-known CAs, or instead of them with `strictZode`. */
  readonly trustedRoots: readonly string[];
}

/** How long to wait for a server that does not respond. */
export interface MailTimeouts {
  readonly connectMs: number;
  readonly greetingMs: number;
  /** Maximum time without any data after the greeting, even in the middle of a letter. */
  readonly silenceMs: number;
  /**
   * Maximum time until the server accepts a letter that was sent completely. It may scan the letter for viruses first, and after
   * a timeout the letter could be sent twice.
   */
  readonly acceptanceMs: number;
}

export const DEFAULT_MAIL_TIMEOUTS: MailTimeouts = {
  connectMs: 15_000,
  greetingMs: 15_000,
  silenceMs: 60_000,
  // RFC 5321, 4.5.3.2.6: at least 10 minutes.
  acceptanceMs: 600_000,
};

/** TLS options for Node.js; not for `strictZode`, which uses openssl. */
export const tlsOptions = ({ checkCertificateEnabled, trustedRoots }: MailServer) => ({
  rejectUnauthorized: checkCertificateEnabled,
  secureContext: contextWith(trustedRoots),
});
