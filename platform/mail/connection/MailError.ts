import { connectionFailure } from '../../http/HttpError';
import type { MailServer } from './MailServer';

/**
 * The status behind each failure. Accounts count failed logins by it, and texts for the user are chosen by it; 0 means
 * that all went well.
 */
const STATUSES = {
  /** No connection, or it broke. */
  connection: 1,
  /** It broke while the server was getting a letter, which it may not like: it may well take another one. */
  brokenOff: 1,
  /** It broke when the server had the whole letter and had not said yet whether it takes it: nobody knows. */
  uncertain: 1,
  /** The server does not offer the TLS that is asked for. */
  noTls: 2,
  /** It lets nobody in over a connection that others can read. */
  needsTls: 1,
  login: 5,
  /** The login is right, but its owner or the provider has switched off access by mail programs. */
  imapOff: 6,
  /** The server has refused a command. The session can go on. */
  refused: 1,
  /** It does not do it now: too much is asked of it, or somebody else has the mailbox open. Later it may. */
  busy: 1,
  /** The letter is no longer in the folder. */
  gone: 1,
  /** The server has numbered the folder's letters anew: what is known of them has to be compared first. */
  renumbered: 1,
  /** Of sending: the letter could not be read. */
  unreadable: 14,
  badContent: 26,
  tooLarge: 27,
  notSent: 30,
  /** The server does not take the letter now; later it may. */
  later: 30,
  /** It takes no letter for so many recipients at once. */
  tooMany: 30,
  /** It takes no letter from this sender. */
  senderRefused: 30,
} as const;

export type MailFailure = keyof typeof STATUSES;

/** Thrown by all sessions; its message names the server alone, never a login. */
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

/** Servers say so in words of their own, and often as if the login were wrong. */
export const isBusyText = (text: string): boolean =>
  /too many .{0,40}(connections|sessions|logins|requests|commands)|maximum number of .{0,40}(connections|sessions|logins)|throttl|rate limit|already locked|in use by|is locked by/i.test(
    text,
  );

export const noTls = (host: string, cause?: unknown): MailError =>
  new MailError('noTls', `Нет связи с ${host}: сервер не предлагает защищённое соединение`, { cause });

const ABOUT_TLS = /plain ?text|privacyrequired|encryption required|\b(starttls|stls|ssl|tls)\b/i;

/**
 * A refused login may have nothing to do with the password: many servers want a protected connection first. They say so, or
 * have offered no login at all.
 */
export function refusedLogin(
  error: MailError,
  { connectionType, strictZode, hostname }: MailServer,
  isOffered = true,
): MailError {
  // Its address may have such a word, too.
  const isAboutTls = ABOUT_TLS.test(error.message.replaceAll(hostname, ''));
  const isReadable = connectionType === 'ConnectionTypeClear' && !strictZode;
  if (error.failure !== 'login' || !isReadable || (isOffered && !isAboutTls)) return error;
  const text = `Нет связи с ${hostname}: сервер принимает пароль только по защищённому соединению, выберите шифрование`;
  return new MailError('needsTls', text, { cause: error });
}

/** What the libraries call the failures that Node.js has names for. */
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

/** The failure of a connection, in words that help its user. */
export function brokenConnection(error: unknown, host: string): MailError {
  if (error instanceof MailError) return error;
  const { code = '', message = String(error) } = error as Partial<NodeJS.ErrnoException>;
  const { message: text } = connectionFailure({ code: CODES[code] ?? code, message }, host);
  return new MailError('connection', text, { cause: error });
}
