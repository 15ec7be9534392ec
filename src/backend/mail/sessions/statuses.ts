import { MailError } from '../../../../platform/mail/connection/MailError';
import { isMailboxFull } from '../../../../platform/mail/imap/connect';
import type { IMAPSession } from '../../../../platform/mail/imap/IMAPSession';
import type { StoreFlagsKind } from '../../../../platform/mail/imap/types';
import { reasonOf } from './reasonOf';

const DESCRIPTIONS: Readonly<Record<number, string>> = {
  1: 'Ошибка соединения',
  2: 'Ошибка авторизации: TLS недоступен',
  5: 'Ошибка аутентификации',
  6: 'Ошибка авторизации: IMAP выключен',
};

export const mailCodeToDescription = (code: number): string => DESCRIPTIONS[code] ?? `Ошибка ${code}`;

/** Returns the meaning of an error, as a text for the user. Temporary problems (`busy`) have texts of their own. */
export function describeMailError({ failure, status, message }: MailError): string {
  if (failure !== 'busy') return mailCodeToDescription(status);
  if (/lock|in.use/i.test(message)) return 'Почтовый ящик открыт в другой программе';
  if (/too many|maximum number|limit/i.test(message)) return 'Слишком много соединений с почтовым сервером';
  return 'Почтовый сервер временно недоступен';
}

/** Returns why a command has failed, to be appended to a title. Empty if only the text of the server explains it. */
export function titleEnding(error: unknown): string {
  if (!(error instanceof MailError)) return '';
  if (isMailboxFull(error))
    return '. Почтовый ящик переполнен: очистите корзину или переместите письма на устройство';
  return ['connection', 'busy', 'login', 'imapOff'].includes(error.failure)
    ? `. ${describeMailError(error)}`
    : '';
}

export interface SessionLoginResult {
  /** 0 when the session is logged in. */
  readonly status: number;
  readonly title?: string;
  /** What exactly is wrong, for the journal. */
  readonly reason?: string;
  /** True if the problem is temporary and the user need not do anything. */
  readonly isPassing?: boolean;
}

/**
 * Logs in. Returns a failed login as a result instead of throwing an error, because the caller counts the failed logins of an
 * account.
 */
export async function sessionLoginIfNeeded(session: IMAPSession): Promise<SessionLoginResult> {
  try {
    await session.loginIfNeededAsync();
    return { status: 0 };
  } catch (error) {
    if (!(error instanceof MailError)) throw error;
    return {
      status: error.status,
      title: describeMailError(error),
      reason: reasonOf(error),
      isPassing: error.failure === 'busy',
    };
  }
}

export async function sessionStoreFlagsByUID(
  session: IMAPSession,
  folder: string,
  uid: number,
  requestKind: StoreFlagsKind,
  flags: number,
): Promise<0> {
  try {
    await session.storeFlagsByUIDAsync(folder, uid, requestKind, flags);
    return 0;
  } catch (error) {
    if (!(error instanceof MailError)) throw error;
    const text = mailCodeToDescription(error.status);
    throw new Error(`session.storeFlagsByUID: ${text}`, { cause: error });
  }
}
