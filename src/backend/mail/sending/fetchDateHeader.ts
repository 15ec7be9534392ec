import type { IMAPSession } from '../../../../platform/mail/imap/IMAPSession';
import { dateOf } from '../../../../platform/mail/mime/dateOf';
import { fieldValue, splitEntity } from '../../../../platform/mail/mime/fields';
import { wholeOf } from '../../../../platform/mail/mime/LetterSource';

/** Enough for the header of most letters. */
const BEGINNING = 1 << 14;

/** The beginning of a letter with its whole header: with hundreds of recipients, the date stands far behind them. */
async function beginningOf(session: IMAPSession, path: string, uid: number): Promise<Buffer> {
  let known = Buffer.alloc(0);
  for (let wanted = BEGINNING; ; wanted = known.length) {
    const piece = await session.fetchPieceAsync(path, uid, known.length, wanted);
    known = Buffer.concat([known, piece]);
    if (piece.length < wanted || known.includes('\r\n\r\n')) return known;
  }
}

/** Letters tell their time in whole seconds. */
export const secondOf = (date: Date | undefined): number => Math.floor((date?.getTime() ?? 0) / 1000);

/** The second in which a letter on the server says that it was written: versions of one letter share their Message-ID. */
export async function fetchDateHeader(session: IMAPSession, path: string, uid: number): Promise<number> {
  const content = await beginningOf(session, path, uid);
  const { fields } = await splitEntity(await wholeOf({ content }));
  return secondOf(dateOf(fieldValue(fields, 'date')));
}
