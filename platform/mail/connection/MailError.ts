import { connectionFailure } from '../../http/HttpError';
import type { MailServer } from './MailServer';

/**
 * The status number of each failure; 0 means success. Callers choose the text for the user by this number, and use it to count
 * wrong logins.
 */
const STATUSES = {
  /** The connection failed or broke. */
  connection: 1,
  /** The connection broke while a letter was being sent. The letter may be the cause, so another one may go through. */
  brokenOff: 1,
  /** The connection broke after the whole letter was sent, but before the server accepted it. It may have been delivered. */
  uncertain: 1,
  /** TLS is required, but the server does not offer it, or the settings turn it off. */
  noTls: 2,
  /** The server accepts logins only over TLS. */
  needsTls: 1,
  login: 5,
  /** The login is right, but the user or the provider has switched off IMAP for the mailbox. */
  imapOff: 6,
  /** The server rejected a command. The session can continue. */
  refused: 1,
  /** The server is overloaded, or another program has the mailbox open. A later try may succeed. */
  busy: 1,
  /** The letter is no longer in the folder. */
  gone: 1,
  /** The server has given the letters of the folder new UIDs, so stored UIDs are invalid. */
  renumbered: 1,
  /** Only when sending: the letter could not be read, or `beforeEnd` has thrown an error. */
  unreadable: 14,
  badContent: 26,
  tooLarge: 27,
  notSent: 30,
  /** The server does not accept the letter now, but may do so later. */
  later: 30,
  /** The server does not accept a letter to so many recipients. */
  tooMany: 30,
  /** The server does not accept letters from this sender. */
  senderRefused: 30,
} as const;

export type MailFailure = keyof typeof STATUSES;

/**
 * Thrown by all mail sessions. Its message usually names the server and quotes its reply, which may contain the user name or
 * recipients.
 */
export class MailError extends Error {
  override name = 'MailError';

  constructor(
    readonly failure: MailFailure,
    message: string,
    options?: ErrorOptions,
  ) {
    super(message, options);
  }

  get status(): number {
    return STATUSES[this.failure];
  }
}

/** Servers report that they are busy in words of their own, and often as a failed login. */
export const isBusyText = (text: string): boolean =>
  /too many .{0,40}(connections|sessions|logins|requests|commands)|maximum number of .{0,40}(connections|sessions|logins)|throttl|rate limit|already locked|in use by|is locked by/i.test(
    text,
  );

export const noTlsError = (host: string, cause?: unknown): MailError =>
  new MailError('noTls', `Нет связи с ${host}: сервер не предлагает защищённое соединение`, { cause });

const ABOUT_TLS = /plain ?text|privacyrequired|encryption required|\b(starttls|stls|ssl|tls)\b/i;

/**
 * Changes the failure of a login to `needsTls` if the server only wants a protected connection: its error text mentions TLS, or
 * it has offered no login at all.
 */
export function refusedLogin(
  error: MailError,
  { connectionType, strictZode, hostname }: MailServer,
  isOffered = true,
): MailError {
  // The host name may contain a word such as "tls", too, so it is removed from the text.
  const isAboutTls = ABOUT_TLS.test(error.message.replaceAll(hostname, ''));
  const isReadable = connectionType === 'ConnectionTypeClear' && !strictZode;
  if (error.failure !== 'login' || !isReadable || (isOffered && !isAboutTls)) return error;
  const text = `Нет связи с ${hostname}: сервер принимает пароль только по защищённому соединению, выберите шифрование`;
  return new MailError('needsTls', text, { cause: error });
}

/** Error codes of the mail libraries, and the Node.js codes with the same meaning. */
const CODES: Readonly<Record<string, string>> = {
  CONNECT_TIMEOUT: 'ETIMEDOUT',
  GREETING_TIMEOUT: 'ETIMEDOUT',
  UPGRADE_TIMEOUT: 'ETIMEDOUT',
  ETIMEOUT: 'ETIMEDOUT',
  NoConnection: 'ECONNRESET',
  EConnectionClosed: 'ECONNRESET',
  ClosedAfterConnectText: 'ECONNRESET',
  ClosedAfterConnectTLS: 'ECONNRESET',
  ECONNECTION: 'ECONNRESET',
};

/** Converts the error of a broken connection to a `MailError` whose message helps the user. */
export function brokenConnection(error: unknown, host: string): MailError {
  if (error instanceof MailError) return error;
  const { code = '', message = String(error) } = error as Partial<NodeJS.ErrnoException>;
  const { message: text } = connectionFailure({ code: CODES[code] ?? code, message }, host);
  return new MailError('connection', text, { cause: error });
}
