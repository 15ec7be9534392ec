import { beginningOf, wholeOf, type LetterSource } from '../../../../platform/mail/mime/LetterSource';
import { isOfFormerServer } from '../../database/messages/lostPopUids';
import { dataBase } from '../../singletons';
import { traitsIn } from '../server/isSamePopLetter';
import { headerOf } from '../server/letterHeader';
import { readStoredLetter } from '../server/storedLetter';

/** Enough for the header of most letters. */
const BEGINNING = 1 << 16;

/**
 * Whether a POP3 server has given a letter under a new id that is kept only here: it was to be deleted there, and could not be
 * found or let go. It takes the new id, by which the next full run deletes it, and does not come a second time. One of a former
 * server was not: its mail may still be on its way to this one, and comes again.
 */
export async function isKeptHere(
  accountId: number,
  source: LetterSource,
  popUID: string,
  listed: ReadonlySet<string>,
): Promise<boolean> {
  const letter = await wholeOf(source);
  const beginning = await beginningOf(letter, BEGINNING);
  const name = traitsIn(headerOf(beginning));
  for (const { id, popUID: old } of dataBase.getKeptPopMessages(accountId, name)) {
    if (listed.has(old!) || isOfFormerServer(old!)) continue;
    if ((await dataBase.getSourceSize(id)) !== letter.end) continue;
    const stored = await readStoredLetter(id);
    if (!stored.beginning.equals(beginning)) continue;
    dataBase.setPopUid(id, popUID);
    return true;
  }
  return false;
}
