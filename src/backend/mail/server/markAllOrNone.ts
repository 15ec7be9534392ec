import type { KnownPlace } from '../../database/messages/unsettledMessages';
import { dataBase } from '../../singletons';

/** Marks letters before an action on their server. If one of them has changed in the database, throws and marks none. */
export const markAllOrNone = <Letter extends KnownPlace>(
  letters: readonly Letter[],
  mark: (letter: Letter) => boolean,
): void =>
  dataBase.transaction(() => {
    for (const letter of letters) if (!mark(letter)) throw new Error('Сообщение тем временем изменилось');
  });
