import { MailError, type MailFailure } from '../../../../platform/mail/connection/MailError';
import { parseAddress } from '../../../../platform/mail/mime/addresses';
import { toAsciiDomain } from '../../../shared/mail/addresses';
import type { ErrorMsg } from '../../../types/errors';
import type { SendError, SendObstacle } from '../../../types/messages';
import { asErrorMsg, failure } from '../../failure';
import { inTempSubfolder } from '../../files';
import { dataBase } from '../../singletons';
import { reasonOf } from '../sessions/reasonOf';
import { startSmtpSession } from '../sessions/startSession';
import { nonEmptyAddresses } from './buildMessage';
import type { WrittenLetter } from './writeLetter';

const TITLES: Readonly<Record<number, string>> = {
  1: 'Ошибка соединения',
  5: 'Ошибка аутентификации',
  14: 'Ошибка при создании',
  26: 'Ошибка при отправке: неверное приложение',
  27: 'Ошибка при отправке: привышен размер письма',
  30: 'Письмо не отправлено',
};

/** Titles for failures where the one in `TITLES` would not tell the user what to do. */
const OWN_TITLES: { readonly [F in MailFailure]?: string } = {
  noTls: 'Ошибка соединения',
  uncertain: 'Письмо могло уйти: связь прервалась до ответа сервера',
  later: 'Письмо не отправлено: сервер просит повторить позже',
  senderRefused: 'Письмо не отправлено: сервер не принимает писем с этого адреса',
  tooMany: 'Письмо не отправлено: для сервера в нём слишком много получателей',
};

const ASK_FIRST = 'Прежде чем отправлять письмо снова, уточните у получателя, пришло ли оно';

const OBSTACLES: { readonly [F in MailFailure]?: SendObstacle } = {
  connection: 'unreachable',
  noTls: 'unreachable',
  needsTls: 'unreachable',
  login: 'unreachable',
  senderRefused: 'unreachable',
  later: 'later',
  brokenOff: 'later',
  // Some servers limit the number of recipients per hour, so a later try may succeed.
  tooMany: 'later',
  badContent: 'refused',
  notSent: 'refused',
  tooLarge: 'tooLarge',
  uncertain: 'uncertain',
};

/**
 * Sends the letter to all recipients, or to none if the server refuses one; those in `hiddenCopies` get it later. Rejects with
 * a `SendError`. `beforeEnd` is called right before the server can accept the letter.
 */
export async function submitLetter(letter: WrittenLetter, beforeEnd?: () => void): Promise<void> {
  await sendTo(letter, peopleOf(letter), beforeEnd);
}

function peopleOf({ params, hiddenCopies }: WrittenLetter): readonly string[] {
  const { To, Cc, Bcc } = params.message;
  const hidden = new Set(hiddenCopies.map(({ recipient }) => recipient));
  return [
    ...nonEmptyAddresses(To),
    ...nonEmptyAddresses(Cc),
    ...nonEmptyAddresses(Bcc).filter((entry) => !hidden.has(entry)),
  ];
}

/** Returns the address in a form to compare: lower case, and the domain in Latin letters (Punycode). */
const mailboxOf = (entry: string): string => toAsciiDomain(parseAddress(entry).address).toLowerCase();

/**
 * Returns the hidden copies without those for mailboxes that already get the letter encrypted for the same certificates. Two
 * people who share a mailbox but have different certificates get a copy each.
 */
function withoutRepeated(letter: WrittenLetter): WrittenLetter['hiddenCopies'] {
  const { recipients = [], hiddenRecipients = [] } = letter.params;
  const ofLetter = new Set(recipients.map(({ hash }) => hash));
  const opening = new Map(peopleOf(letter).map((entry) => [mailboxOf(entry), ofLetter]));
  return letter.hiddenCopies.filter(({ recipient }, place) => {
    const hashes = hiddenRecipients[place]!.certificates.map(({ hash }) => hash);
    const mailbox = mailboxOf(recipient);
    const known = opening.get(mailbox) ?? new Set();
    if (hashes.every((hash) => known.has(hash))) return false;
    opening.set(mailbox, new Set([...known, ...hashes]));
    return true;
  });
}

/** Records the progress, to warn the user if the process is killed. If that fails, the copies are sent all the same. */
function noting(note: () => void): void {
  try {
    note();
  } catch (error) {
    console.error(error);
  }
}

/** When failed copies in a row have taken this long, the others are not tried: each would wait for the server as long. */
const MOST_LOST_MS = 90_000;

const NOT_TRIED = 'Сервер слишком долго не принимал предыдущие копии';

/**
 * Sends the encrypted copies for Bcc recipients, after the letter itself. Returns the failures; one failure does not stop the
 * others.
 */
export async function submitHiddenCopies(letter: WrittenLetter): Promise<ErrorMsg[]> {
  const errorMsgs: ErrorMsg[] = [];
  const { id } = letter.params.message;
  const copies = withoutRepeated(letter).map((copy) => ({
    ...copy,
    address: parseAddress(copy.recipient).address,
  }));
  const addresses = copies.map(({ address }) => address);
  if (copies.length > 0) noting(() => dataBase.noteHiddenCopies(id, addresses));
  let lostMs = 0;
  for (const { recipient, address, write } of copies) {
    const start = performance.now();
    try {
      if (lostMs > MOST_LOST_MS) throw new Error(NOT_TRIED);
      await inTempSubfolder(async (folder) =>
        sendTo({ ...letter, source: await write(folder) }, [recipient]),
      );
      lostMs = 0;
      noting(() => dataBase.forgetHiddenCopy(id, address));
    } catch (error) {
      lostMs += performance.now() - start;
      const isUncertain = (error as SendError).obstacle === 'uncertain';
      const said = isUncertain ? 'Скрытая копия могла не уйти' : 'Скрытая копия не отправлена';
      const title = `Письмо отправлено. ${said}: ${address}`;
      errorMsgs.push({ ...asErrorMsg(error, 'handOverHidden', { title }), title });
    }
  }
  return errorMsgs;
}

async function sendTo(
  { account, params, source }: WrittenLetter,
  people: readonly string[],
  beforeEnd = () => {},
): Promise<void> {
  const { enableDeliveryReport } = params.message;
  // People who share a mailbox get one letter.
  const mailboxes = new Map(
    people.map((entry) => [mailboxOf(entry), toAsciiDomain(parseAddress(entry).address)]),
  );
  const recipients = [...mailboxes.values()];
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
    const { status, failure: kind } = error;
    const title = TITLES[status] ?? 'ошибка при отправке';
    const advice = kind === 'uncertain' ? `${ASK_FIRST}: ` : '';
    const text = `sendMessageOperation: ${advice}${reasonOf(error)}: ${title}. Code error: ${status}`;
    const record: SendError = {
      ...failure({ title: OWN_TITLES[kind] ?? title, text }),
      obstacle: OBSTACLES[kind],
    };
    throw record;
  }
}
