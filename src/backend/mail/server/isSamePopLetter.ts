import { MailError } from '../../../../platform/mail/connection/MailError';
import { beginningOf, wholeOf } from '../../../../platform/mail/mime/LetterSource';
import { messageIdOf } from '../../../../platform/mail/mime/messageId';
import type { PopMessage, POPSession } from '../../../../platform/mail/pop3/POPSession';
import type { PopLetterAway } from '../../database/messages/popMessages';
import { inTempSubfolder } from '../../files';
import { headerOf, valueIn, writtenOn } from './letterHeader';
import { BEGINNING, isMadeUp, readStoredLetter, type StoredLetter } from './storedLetter';

/** Whether a POP3 server lists this stored letter: some give the id of one that has gone to another. */
export async function isSamePopLetter(
  session: POPSession,
  message: PopMessage,
  previewId: number,
): Promise<boolean> {
  const letter = await readStoredLetter(previewId);
  if (letter.size === message.size) return true;
  const header = await headerOnServer(session, message);
  if (letter.size === 0) return !header || isHeaderOf(letter, header);
  if (header && (messageIdOf(header) || writtenOn(header))) return isHeaderOf(letter, header);
  const beginning = await beginningOnServer(session, message);
  return letter.beginning.equals(beginning.subarray(0, letter.beginning.length));
}

/** Nothing from a server that does not show headers alone. */
export const headerOnServer = (
  session: POPSession,
  { index }: PopMessage,
  lines = 0,
): Promise<Buffer | undefined> =>
  session.fetchHeader(index, lines).catch((error: unknown) => {
    if (error instanceof MailError && error.failure === 'refused') return undefined;
    throw error;
  });

/** Some machines give the same Message-ID to all of their letters: date and subject tell these from each other. */
export const nameIn = (header: Buffer): string =>
  [messageIdOf(header), valueIn(header, 'date'), valueIn(header, 'subject')].join('\n');

/** The same of a letter whose source is stored. */
export const nameOf = ({ beginning }: StoredLetter): string => nameIn(headerOf(beginning));

/**
 * Whether the header that a server shows under the id of a letter is its own. Where there is a date, the subject does not count: virus
 * scanners on the way mark it when the letter is fetched, and not when only its header is.
 */
export function isHeaderOf({ size, messageId, beginning }: StoredLetter, header: Buffer): boolean {
  if (size === 0) return messageIdOf(header) === '' || messageIdOf(header) === messageId;
  const marksIn = (text: Buffer) => `${messageIdOf(text)}\n${writtenOn(text) ?? valueIn(text, 'subject')}`;
  // What stands further down in a long header has not been read of the stored letter either.
  return marksIn(headerOf(beginning)) === marksIn(header.subarray(0, beginning.length));
}

/** What a header tells of what is stored of a letter that has gone. */
export interface LetterTraits {
  readonly messageId: string;
  readonly date?: string;
}

export const traitsIn = (header: Buffer): LetterTraits => ({
  messageId: messageIdOf(header),
  date: writtenOn(header),
});

/**
 * Whether a header is that of a letter that was deleted here. Where a date is missing, it is one of that name if that `isLikely`.
 */
export function isLetterAway(
  letter: PopLetterAway,
  { messageId, date }: LetterTraits,
  isLikely: boolean,
): boolean {
  const isNamedSo = messageId ? messageId === letter.messageId : isMadeUp(letter.messageId);
  return isNamedSo && (date && letter.date ? date === letter.date : isLikely);
}

/** Each has its line end at least. */
const LINES = BEGINNING / 2;

/**
 * Only the letter itself tells one without a Message-ID from others. It is not fetched where that can be helped: some servers remove
 * what was, and it may not be stored in this session.
 */
export const beginningOnServer = async (session: POPSession, message: PopMessage): Promise<Buffer> =>
  (await headerOnServer(session, message, LINES))?.subarray(0, BEGINNING) ??
  inTempSubfolder(async (folder) => {
    const letter = await session.fetchMessage(message, folder);
    return beginningOf(await wholeOf(letter), BEGINNING);
  });
