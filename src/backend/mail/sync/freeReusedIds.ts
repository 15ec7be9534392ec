import type { PopMessage, POPSession } from '../../../../platform/mail/pop3/POPSession';
import { asGone } from '../../database/messages/lostPopUids';
import type { PopLetterAway } from '../../database/messages/popMessages';
import { dataBase } from '../../singletons';
import { freeNewestIds } from '../server/freeNewestIds';
import {
  beginningOnServer,
  headerOnServer,
  isLetterAway,
  isSamePopLetter,
  traitsIn,
} from '../server/isSamePopLetter';
import { headerOf } from '../server/letterHeader';
import { inPieces } from './inPieces';

/** The sizes that a server has listed for ids, by account and id. Those letters have been compared with the stored ones. */
const compared = new Map<number, Map<string, number>>();

/** Some servers only guess sizes: of these so many letters are compared in a run. */
const MOST_IN_VAIN = 50;

/**
 * Some POP3 servers give the id of a letter that has gone to a new one. The stored letter loses the id then: the new one would
 * never come. Most sizes differ, so that only few letters have to be asked for.
 */
export async function freeReusedIds(
  session: POPSession,
  accountId: number,
  listed: readonly PopMessage[],
): Promise<void> {
  await freeNewestIds(session, accountId, listed);
  const sizes = compared.get(accountId) ?? new Map<string, number>();
  compared.set(accountId, sizes);
  const changed = listed.filter(({ UID, size }) => sizes.get(UID) !== size).toReversed();
  if (changed.length === 0) return;
  const rows = [...dataBase.getPOP3MessageUIDs(accountId), ...dataBase.getKeptPopMessages(accountId)];
  const stored = new Map(rows.map(({ id, popUID }) => [popUID!, id]));
  const away = new Map(dataBase.getPopLettersAway(accountId).map((letter) => [letter.popUID, letter]));
  let inVain = 0;
  for await (const some of inPieces(changed))
    for (const message of some) {
      const { UID, size } = message;
      const id = stored.get(UID);
      const letter = away.get(UID);
      const storedSize = (id && (await dataBase.getSourceSize(id))) || letter?.size || size;
      if (storedSize !== size) {
        const isSame = id
          ? await isSamePopLetter(session, message, id)
          : await isStillAway(session, message, letter!);
        if (!isSame && id) dataBase.setPopUid(id, asGone(UID));
        else if (!isSame) dataBase.setPopUidAway(letter!, asGone(UID));
        if (isSame && ++inVain === MOST_IN_VAIN) return;
      }
      sizes.set(UID, size);
    }
}

async function isStillAway(
  session: POPSession,
  message: PopMessage,
  letter: PopLetterAway,
): Promise<boolean> {
  const header =
    (await headerOnServer(session, message)) ?? headerOf(await beginningOnServer(session, message));
  // It has kept its id, and many servers only guess sizes.
  return isLetterAway(letter, traitsIn(header), true);
}
