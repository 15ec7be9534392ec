import type { IMAPSession } from '../../../../platform/mail/imap/IMAPSession';
import { dateOf } from '../../../../platform/mail/mime/dateOf';
import { fieldValue, splitEntity } from '../../../../platform/mail/mime/fields';
import { wholeOf } from '../../../../platform/mail/mime/LetterSource';

/** In bytes; enough for the header of most letters. */
const BEGINNING = 1 << 14;

/**
 * Returns the beginning of a letter with at least its whole header. With hundreds of recipients, the date may come far behind
 * them.
 */
async function beginningOf(session: IMAPSession, path: string, uid: number): Promise<Buffer> {
  let known = Buffer.alloc(0);
  for (let wanted = BEGINNING; ; wanted = known.length) {
    const piece = await session.fetchPieceAsync(path, uid, known.length, wanted);
    known = Buffer.concat([known, piece]);
    if (piece.length < wanted || known.includes('\r\n\r\n')) return known;
  }
}

/** Returns a date in whole seconds since 1970, because the Date header has no milliseconds. */
export const toUnixSeconds = (date: Date | undefined): number => Math.floor((date?.getTime() ?? 0) / 1000);

/**
 * Returns the Date header of a letter on the server, in seconds. It distinguishes versions of a draft, which share their
 * Message-ID.
 */
export async function fetchDateHeader(session: IMAPSession, path: string, uid: number): Promise<number> {
  const content = await beginningOf(session, path, uid);
  const { fields } = await splitEntity(await wholeOf({ content }));
  return toUnixSeconds(dateOf(fieldValue(fields, 'date')));
}
