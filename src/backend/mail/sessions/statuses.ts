import { MailError } from '../../../../platform/mail/connection/MailError';
import type { IMAPSession } from '../../../../platform/mail/imap/IMAPSession';
import type { StoreFlagsKind } from '../../../../platform/mail/imap/types';

const DESCRIPTIONS: Readonly<Record<number, string>> = {
  1: 'Ошибка соединения',
  2: 'Ошибка авторизации: TLS недоступен',
  5: 'Ошибка аутентификации',
  6: 'Ошибка авторизации: IMAP выключен',
};

/** What a status means to the user. */
export const mailCodeToDescription = (code: number): string => DESCRIPTIONS[code] ?? `Ошибка ${code}`;

export interface SessionLoginResult {
  /** 0 when the session is logged in. */
  readonly status: number;
  readonly title?: string;
  /** What exactly is wrong, for the journal. */
  readonly reason?: string;
}

/** Tells a refusal, and does not throw it: accounts count refused logins. */
export async function sessionLoginIfNeeded(session: IMAPSession): Promise<SessionLoginResult> {
  try {
    await session.loginIfNeededAsync();
    return { status: 0 };
  } catch (error) {
    if (!(error instanceof MailError)) throw error;
    const { status, message: reason } = error;
    return { status, title: mailCodeToDescription(status), reason };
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
