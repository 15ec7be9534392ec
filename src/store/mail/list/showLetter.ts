import type { MailMessage } from '../../../types/mailMessage';
import type { StoredPreview } from '../../../types/messagePreview';
import type { AppThunk } from '../../state';
import { withFailureNotice } from '../../user/withFailureNotice';
import { asNewestVersion } from '../letters/asNewestVersion';
import { selectIsSelected } from '../letters/chosenLetters';
import { markRead } from '../letters/markRead';
import { readLetters, lettersToMarkRead } from '../letters/readLetters';
import { closeSignDetails } from '../letters/signDetails';
import { messagesActions } from '../messagesSlice';
import { MAIL_ROUTE } from '../messagesState';

/** A selected letter opens after this delay, so that moving through the list with the arrow keys does not open each one. */
const REST_MS = 200;
let resting: ReturnType<typeof setTimeout> | undefined;

/** Reads a letter. If it is a draft that is saved at the same time, reads its new version. */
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

/**
 * Empties the panel beside the list unless it shows the selected letter. The user might otherwise take its content for the
 * letter that the toolbar acts on.
 */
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
        // The user may have selected another letter while this one was loading.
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

/** Replaces the draft in the panel beside the list by its new version, or clears the panel if the draft was sent. */
export const replaceShown =
  (id: number, version?: MailMessage): AppThunk<Promise<void>> =>
  async (dispatch, getState) => {
    const isSelected = (one: number) => getState().messages.selectedMessageId === one;
    if (!id || !isSelected(id)) return;
    const next = version?.id ?? 0;
    dispatch(messagesActions.changeSelectedMessageId(next));
    // If this version no longer exists, a newer one has replaced it. Show nothing, because the save of the newer one will show
    // it.
    const preview = version ? await dispatch(readLetters(version)).catch(() => []) : [];
    if (isSelected(next)) dispatch(messagesActions.changeMessagesToView({ key: 0, preview }));
  };

/** Id of the newest letter that was last marked as read in the panel beside the list. */
let lastRead = 0;

/** Called when a letter gets another id, so that it is not marked as read a second time. */
export function replaceLastReadId(id: number, idNow: number): void {
  if (lastRead === id) lastRead = idNow;
}

/**
 * Marks the letters `shown` beside the list as read, up to the opened one. This happens once: if the user marks them as unread,
 * they stay so when the panel appears again.
 */
export const markShownRead =
  (shown: readonly MailMessage[], openedId?: number): AppThunk =>
  (dispatch, getState) => {
    // On return to this screen, `shown` may briefly hold the letters from before. These must not be marked.
    const now = getState().messages.messagesToView[0];
    if (now?.at(-1)?.id !== shown.at(-1)?.id) return;
    const letters = lettersToMarkRead(shown, openedId);
    const newest = letters.at(-1)?.id ?? 0;
    if (newest === lastRead) return;
    lastRead = newest;
    void dispatch(markRead(MAIL_ROUTE, letters, true));
  };

/**
 * Marks letters as read that are opened in their own tab. If the letter is also selected in the list, `markShownRead` will not
 * mark it again.
 */
export const markOpenedRead =
  (opened: MailMessage, letters: readonly MailMessage[]): AppThunk<Promise<boolean>> =>
  (dispatch, getState) => {
    if (selectIsSelected(getState(), opened)) lastRead = letters.at(-1)?.id ?? 0;
    return dispatch(markRead(MAIL_ROUTE, letters, true));
  };
