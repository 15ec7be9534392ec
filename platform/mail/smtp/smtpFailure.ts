import { brokenConnection, MailError, noTlsError, type MailFailure } from '../connection/MailError';

/** Properties of the library's errors. */
export interface SmtpFailure extends Partial<NodeJS.ErrnoException> {
  /** The server's reply, with its code. */
  readonly response?: string;
  readonly responseCode?: number;
  readonly recipient?: string;
  /** The error code of Node.js. */
  readonly originalCode?: string;
  /** One entry for each recipient that the server refuses. */
  readonly rejectedErrors?: readonly SmtpFailure[];
}

/** RFC 3463: codes for a letter whose content the server does not accept. */
const CONTENT_CODES = /^\d{3}[ -]\d\.(6\.\d|7\.0)\b/;

/** RFC 3463: the mail system is full, closed or overloaded, or the sender has reached a daily limit. */
const SYSTEM_CODES = /^\d{3}[ -]\d\.(3\.[12]|4\.5)\b/;

/** The mailbox of a recipient is full, so a smaller letter would not help. */
const FULL_MAILBOX = /^\d{3}[ -](\d\.2\.2\b|(?!\d\.).*(quota|mailbox.{0,20} full))/i;

/** RFC 5321, 4.5.3.1.10: too many recipients for one letter. It can only be sent to some of them at a time. */
const MANY_RECIPIENTS = /^452[ -](4\.5\.3\b|.*too many recipients)/i;

/** RFC 4954: the server requires a login, or a more secure one. */
const LOGIN_CODES = [530, 534, 535, 538];

function kindOf({
  code,
  command,
  response = '',
  responseCode,
}: SmtpFailure & { readonly command?: string }): MailFailure {
  // A code below 500 means that the server cannot check the login now.
  if (code === 'EAUTH') return responseCode && responseCode < 500 ? 'connection' : 'login';
  // ECONNECTION without a temporary code (below 500): the server has rejected the connection, not the letter.
  const isFinal = !responseCode || responseCode >= 500;
  if (code === 'EPROTOCOL' || (code === 'ECONNECTION' && isFinal)) return 'connection';
  if (MANY_RECIPIENTS.test(response)) return 'tooMany';
  if (!isFinal || (command !== 'MAIL FROM' && SYSTEM_CODES.test(response))) return 'later';
  if (responseCode && LOGIN_CODES.includes(responseCode)) return 'login';
  if (code === 'EMESSAGE' && command === 'MAIL FROM') return 'tooLarge';
  if (CONTENT_CODES.test(response)) return 'badContent';
  if (responseCode === 552 && !FULL_MAILBOX.test(response)) return 'tooLarge';
  return command === 'MAIL FROM' ? 'senderRefused' : 'notSent';
}

export function smtpFailure(error: unknown, host: string): MailError {
  if (error instanceof MailError) return error;
  const failure = error as SmtpFailure;
  const { code, originalCode, response, responseCode, rejectedErrors = [] } = failure;
  if (rejectedErrors.length > 0) {
    // The letter goes to all recipients or to none, so one permanent refusal outweighs all temporary ones.
    const kinds = rejectedErrors.map(kindOf);
    const mayPass = kinds.includes('tooMany') ? 'tooMany' : 'later';
    const kind = kinds.find((one) => one !== 'later' && one !== 'tooMany') ?? mayPass;
    const reasons = rejectedErrors.map((one) => `${one.recipient}: ${one.response}`);
    return new MailError(kind, `${host}: ${reasons.join('; ')}`, { cause: error });
  }
  if (code === 'ETLS' && responseCode) return noTlsError(host, error);
  if (code === 'ESTREAM' && !responseCode)
    return new MailError('unreadable', (error as Error).message, { cause: error });
  const isRefusal = responseCode || code === 'EENVELOPE' || code === 'EMESSAGE' || code === 'EAUTH';
  if (!isRefusal) {
    return brokenConnection({ code: originalCode ?? code, message: (error as Error).message }, host);
  }
  return new MailError(kindOf(failure), `${host}: ${response ?? (error as Error).message}`, { cause: error });
}
