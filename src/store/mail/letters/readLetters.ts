import { SECTION } from '../../../constants/sections';
import { timestampOf } from '../../../shared/text/timestampOf';
import { letterFingerprint } from '../../../shared/mail/letterFingerprint';
import type { ErrorMsg } from '../../../types/errors';
import type { MailMessage } from '../../../types/mailMessage';
import type { StoredPreview } from '../../../types/messagePreview';
import { invokeBackend } from '../../requests/invokeBackend';
import type { AppThunk } from '../../state';
import { messagesActions } from '../messagesSlice';
import { selectIsGrouped } from './chosenLetters';

export const letterMissingError = (): readonly ErrorMsg[] => {
  const text = 'Его удалила или переместила другая программа';
  return [{ title: 'Письма здесь больше нет', text, service: SECTION.mail, timestamp: timestampOf() }];
};

/** Reloads all lists, because they still show a letter that no longer exists. */
export const readListsAgain = (): AppThunk => (dispatch) => {
  dispatch(messagesActions.markListsStale(undefined));
  dispatch(messagesActions.setNeedToRefreshFolders(true));
};

const letterIn = ({ messageId, from, subject, plainText }: StoredPreview): string =>
  JSON.stringify([messageId, letterFingerprint(from, subject, plainText)]);

/**
 * Reads the conversation of a letter. If several folders have a copy of the letter, the result contains the one with the given
 * `id`, because the user has opened this copy, and actions such as deleting must apply to it.
 */
async function readConversation({ id, threadId }: MailMessage): Promise<readonly StoredPreview[]> {
  const letters = await invokeBackend('getMessageThreadById', threadId);
  if (letters.length === 0 || letters.some((one) => one.id === id)) return letters;
  // The conversation has a copy from another folder instead, or the letter no longer belongs to it.
  const [own] = await invokeBackend('getMessagesByIds', [id]).catch(() => []);
  if (!own) return letters;
  // Compare the content, because senders choose Message-IDs and another letter can have the same one.
  const copy = letters.find((one) => letterIn(one) === letterIn(own));
  return copy ? letters.map((one) => (one === copy ? own : one)) : [own];
}

/**
 * Reads a letter from the database, with its whole conversation if letters are grouped. Rejects if the letter no longer exists,
 * and reloads the lists.
 */
export const readLetters =
  (letter: MailMessage): AppThunk<Promise<readonly StoredPreview[]>> =>
  async (dispatch, getState) => {
    try {
      const letters =
        selectIsGrouped(getState()) && letter.threadId
          ? await readConversation(letter)
          : [await invokeBackend('getMessageById', letter.id)];
      if (letters.length > 0) return letters;
      throw letterMissingError();
    } catch (failure) {
      dispatch(readListsAgain());
      throw failure;
    }
  };

const MOST_SHOWN = 4;

/**
 * The letters of a conversation that are shown when one of them is opened, the oldest first. A long conversation shows only the
 * two oldest and the newest, unless the opened letter is one of the others.
 */
export function shownAtFirst(letters: readonly MailMessage[], openedId?: number): readonly MailMessage[] {
  const ends = [...letters.slice(0, 2), ...letters.slice(-1)];
  const isCut = letters.length > MOST_SHOWN && (!openedId || ends.some(({ id }) => id === openedId));
  return isCut ? ends : letters;
}

/**
 * The letters that are marked as read when one of them is opened: those shown, up to the opened one. Newer ones are collapsed.
 */
export function lettersToMarkRead(
  letters: readonly MailMessage[],
  openedId?: number,
): readonly MailMessage[] {
  const shown = shownAtFirst(letters, openedId);
  return shown.slice(0, shown.findIndex(({ id }) => id === openedId) + 1 || undefined);
}
