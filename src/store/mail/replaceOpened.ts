import type { MailMessage } from '../../types/mailMessage';
import { originalState } from './changeLetters';
import type { MessagesState } from './messagesState';

interface Replacement {
  /** Id under which the letter was opened. */
  readonly id: number;
  readonly letter: MailMessage;
}

/**
 * Replaces an opened letter whose row has changed, as when another program has moved it. Its tabs show the new row, and drafts
 * that quote the letter refer to the new row.
 */
export function replaceOpened(state: MessagesState, { id, letter }: Replacement): void {
  const { messageDrafts, messagesToView, movedLetters, selectedMessageId } = originalState(state);
  const isOpened = (key: string) => (movedLetters[key] ?? Number(key)) === id;
  const tabs = Object.keys(messagesToView).filter(isOpened);
  state.movedLetters = { ...movedLetters, ...Object.fromEntries(tabs.map((key) => [key, letter.id])) };
  state.messagesToView = Object.fromEntries(
    Object.entries(messagesToView).map(([key, letters]) => [
      key,
      letters.map((one) => (one.id === id ? letter : one)),
    ]),
  );
  if (selectedMessageId === id) state.selectedMessageId = letter.id;
  for (const [index, draft] of Object.entries(messageDrafts)) {
    const { quotedIds } = draft;
    if (!quotedIds?.includes(id)) continue;
    const quotedNow = quotedIds.map((one) => (one === id ? letter.id : one));
    state.messageDrafts[index] = { ...draft, quotedIds: quotedNow };
  }
}
