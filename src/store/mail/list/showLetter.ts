import type { MailMessage } from '../../../types/mailMessage';
import type { StoredPreview } from '../../../types/messagePreview';
import type { AppThunk } from '../../state';
import { withFailureNotice } from '../../user/withFailureNotice';
import { asNewestVersion } from '../letters/asNewestVersion';
import { selectIsSelected } from '../letters/chosenLetters';
import { markRead } from '../letters/markRead';
import { readLetters, readWith } from '../letters/readLetters';
import { closeSignDetails } from '../letters/signDetails';
import { messagesActions } from '../messagesSlice';
import { MAIL_ROUTE } from '../messagesState';

/** Whoever walks through the list by keys opens only the letter at which they rest. */
const REST_MS = 200;
let resting: ReturnType<typeof setTimeout> | undefined;

/** The letter as it is stored now. A draft may be stored anew while it is being read: then its next version is. */
const readAsStored =
  (letter: MailMessage): AppThunk<Promise<{ now: MailMessage; preview: readonly StoredPreview[] }>> =>
  async (dispatch, getState) => {
    const now = await dispatch(asNewestVersion(letter));
    if (now.id !== letter.id && getState().messages.selectedMessageId === letter.id)
      dispatch(messagesActions.changeSelectedMessageId(now.id));
    try {
      return { now, preview: await dispatch(readLetters(now)) };
    } catch (failure) {
      if ((await dispatch(asNewestVersion(now))).id === now.id) throw failure;
      return dispatch(readAsStored(now));
    }
  };

/** What the panel still shows of the letter before would pass for the selected one, which the toolbar acts on. */
const clearForSelected = (): AppThunk => (dispatch, getState) => {
  const { messagesToView, selectedMessageId } = getState().messages;
  if (!messagesToView[0]?.some(({ id }) => id === selectedMessageId))
    dispatch(messagesActions.changeMessagesToView({ key: 0, preview: [] }));
};

/** Opens the selected letter beside the list, or its whole conversation where letters are grouped. */
export const showLetter =
  (letter: MailMessage): AppThunk<Promise<void>> =>
  async (dispatch, getState) => {
    clearTimeout(resting);
    await dispatch(
      withFailureNotice(MAIL_ROUTE, async () => {
        const { now, preview } = await dispatch(readAsStored(letter)).catch((failure: unknown) => {
          dispatch(clearForSelected());
          throw failure;
        });
        // Another one may have been selected meanwhile.
        if (selectIsSelected(getState(), now))
          dispatch(messagesActions.changeMessagesToView({ key: 0, preview }));
      }),
    );
  };

export const selectLetter =
  (letter: MailMessage): AppThunk =>
  (dispatch) => {
    dispatch(messagesActions.changeSelectedMessageId(letter.id));
    dispatch(closeSignDetails(MAIL_ROUTE));
    clearTimeout(resting);
    resting = setTimeout(() => void dispatch(showLetter(letter)), REST_MS);
  };

/** A draft beside the list gives way to the version that has taken its place, or to none when it has been sent. */
export const replaceShown =
  (id: number, version?: MailMessage): AppThunk<Promise<void>> =>
  async (dispatch, getState) => {
    const isSelected = (one: number) => getState().messages.selectedMessageId === one;
    if (!id || !isSelected(id)) return;
    const next = version?.id ?? 0;
    dispatch(messagesActions.changeSelectedMessageId(next));
    // A version that has gone since has been replaced as well.
    const preview = version ? await dispatch(readLetters(version)).catch(() => []) : [];
    if (isSelected(next)) dispatch(messagesActions.changeMessagesToView({ key: 0, preview }));
  };

/** The newest of the letters that were last marked as read beside the list. */
let lastRead = 0;

/** The same letter has another id from now on, which does not count as read anew. */
export function renameRead(id: number, idNow: number): void {
  if (lastRead === id) lastRead = idNow;
}

/**
 * What is `shown` beside the list counts as read up to the opened letter, once: marked as unread, it stays so while other tabs are
 * shown.
 */
export const markShownRead =
  (shown: readonly MailMessage[], openedId?: number): AppThunk =>
  (dispatch, getState) => {
    // For a moment a screen that comes back shows what stood there before it was left.
    const now = getState().messages.messagesToView[0];
    if (now?.at(-1)?.id !== shown.at(-1)?.id) return;
    const letters = readWith(shown, openedId);
    const newest = letters.at(-1)?.id ?? 0;
    if (newest === lastRead) return;
    lastRead = newest;
    void dispatch(markRead(MAIL_ROUTE, letters, true));
  };

/** In a tab of its own. One that is selected stands open beside the list as well, and is not marked there again. */
export const markOpenedRead =
  (opened: MailMessage, letters: readonly MailMessage[]): AppThunk<Promise<boolean>> =>
  (dispatch, getState) => {
    if (selectIsSelected(getState(), opened)) lastRead = letters.at(-1)?.id ?? 0;
    return dispatch(markRead(MAIL_ROUTE, letters, true));
  };
