import { MailError } from '../../../../platform/mail/connection/MailError';
import { parseAddress } from '../../../../platform/mail/mime/addresses';
import { withLatinDomain } from '../../../shared/addresses';
import { failure } from '../../failure';
import { startSmtpSession } from '../sessions/startSession';
import { filledIn } from './buildMessage';
import type { WrittenLetter } from './writeLetter';

const TITLES: Readonly<Record<number, string>> = {
  1: 'Ошибка соединения',
  5: 'Ошибка аутентификации',
  14: 'Ошибка при создании',
  26: 'Ошибка при отправке: неверное приложение',
  27: 'Ошибка при отправке: привышен размер письма',
  30: 'Письмо не отправлено',
};

/**
 * Gives the letter to the account's server, for all recipients or for none; fails with a record. `beforeEnd` is called before
 * the server can take it.
 */
export async function handOver(
  { account, params, source }: WrittenLetter,
  beforeEnd = () => {},
): Promise<void> {
  const { To, Cc, Bcc, enableDeliveryReport } = params.message;
  const recipients = [To, Cc, Bcc]
    .flatMap(filledIn)
    .map((entry) => withLatinDomain(parseAddress(entry).address));
  const send = async (username?: string) => {
    const session = await startSmtpSession(account, username);
    session.beforeEnd = beforeEnd;
    await session.sendMessageOperation(account.email ?? '', recipients, source, enableDeliveryReport);
  };
  const { email, login } = account;
  try {
    await send().catch((error: unknown) => {
      const isRefused = error instanceof MailError && error.failure === 'login';
      if (!isRefused || !login || login === email) throw error;
      return send(login);
    });
  } catch (error) {
    if (!(error instanceof MailError)) throw error;
    const title = TITLES[error.status] ?? 'ошибка при отправке';
    const text = `sendMessageOperation: ${reasonOf(error)}: ${title}. Code error: ${error.status}`;
    throw failure({ title, text });
  }
}

/** What the server has said is one sentence with who has said it: it names the recipient whom it refuses. */
const reasonOf = ({ failure: kind, message }: MailError): string =>
  kind === 'connection' || kind === 'unreadable'
    ? message
    : `Ответ сервера – ${message.replaceAll(': ', ', ')}`;
