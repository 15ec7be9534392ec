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

export const letterHasGone = (): readonly ErrorMsg[] => {
  const text = 'Его удалила или переместила другая программа';
  return [{ title: 'Письма здесь больше нет', text, service: SECTION.mail, timestamp: timestampOf() }];
};

/** They still show what has gone. */
export const readListsAgain = (): AppThunk => (dispatch) => {
  dispatch(messagesActions.markListsStale(undefined));
  dispatch(messagesActions.setNeedToRefreshFolders(true));
};

const letterIn = ({ messageId, from, subject, plainText }: StoredPreview): string =>
  JSON.stringify([messageId, letterFingerprint(from, subject, plainText)]);

/** All letters of its conversation, and this one among them: what is done in its tab is done to it. */
async function readConversation({ id, threadId }: MailMessage): Promise<readonly StoredPreview[]> {
  const letters = await invokeBackend('getMessageThreadById', threadId);
  if (letters.length === 0 || letters.some((one) => one.id === id)) return letters;
  // A copy from another folder stands for it there, or it has left the conversation.
  const [own] = await invokeBackend('getMessagesByIds', [id]).catch(() => []);
  if (!own) return letters;
  // Senders choose Message-IDs: another letter can bear the same one.
  const copy = letters.find((one) => letterIn(one) === letterIn(own));
  return copy ? letters.map((one) => (one === copy ? own : one)) : [own];
}

/**
 * A letter as the store has it now, with its whole conversation where letters are grouped. Fails when it has gone: another
 * program may have deleted it, and then the lists are read again.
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
      throw letterHasGone();
    } catch (failure) {
      dispatch(readListsAgain());
      throw failure;
    }
  };

const MOST_SHOWN = 4;

/**
 * The letters of a conversation that are in view when one of them is opened, the oldest first: of a long one the newest and the two
 * oldest. A button stands for the others, unless the opened letter is among them.
 */
export function shownAtFirst(letters: readonly MailMessage[], openedId?: number): readonly MailMessage[] {
  const ends = [...letters.slice(0, 2), ...letters.slice(-1)];
  const isCut = letters.length > MOST_SHOWN && (!openedId || ends.some(({ id }) => id === openedId));
  return isCut ? ends : letters;
}

/** The letters that count as read when one of them is opened: those in view, but for newer ones, which stand folded above it. */
export function readWith(letters: readonly MailMessage[], openedId?: number): readonly MailMessage[] {
  const shown = shownAtFirst(letters, openedId);
  return shown.slice(0, shown.findIndex(({ id }) => id === openedId) + 1 || undefined);
}
