import type { IMAPSession } from '../../../../platform/mail/imap/IMAPSession';
import { dateOf } from '../../../../platform/mail/mime/dateOf';
import { fieldValue, splitEntity } from '../../../../platform/mail/mime/fields';
import { wholeOf } from '../../../../platform/mail/mime/LetterSource';

/** Enough for the header of a letter that was written here. */
const BEGINNING = 1 << 14;

/** Letters tell their time in whole seconds. */
export const secondOf = (date: Date | undefined): number => Math.floor((date?.getTime() ?? 0) / 1000);

/** The second in which a letter on the server says that it was written: versions of one letter share their Message-ID. */
export async function writtenAt(session: IMAPSession, path: string, uid: number): Promise<number> {
  const content = Buffer.from(await session.fetchPieceAsync(path, uid, 0, BEGINNING));
  const { fields } = await splitEntity(await wholeOf({ content }));
  return secondOf(dateOf(fieldValue(fields, 'date')));
}
