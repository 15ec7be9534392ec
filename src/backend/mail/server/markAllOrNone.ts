import type { ReadMessage } from '../../database/messages/unsettledMessages';
import { dataBase } from '../../singletons';

/** Marks letters before their server is asked about them: all, or none when one of them has changed meanwhile. */
export const markAllOrNone = <Letter extends ReadMessage>(
  letters: readonly Letter[],
  mark: (letter: Letter) => boolean,
): void =>
  dataBase.transaction(() => {
    for (const letter of letters) if (!mark(letter)) throw new Error('Сообщение тем временем изменилось');
  });
