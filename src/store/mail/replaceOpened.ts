import type { MailMessage } from '../../types/mailMessage';
import { before } from './changeLetters';
import type { MessagesState } from './messagesState';

interface Replacement {
  /** Of the letter as it was opened. */
  readonly id: number;
  readonly letter: MailMessage;
}

/** An opened letter that the store has as another one now: its tabs show that, and answers to it quote that. */
export function replaceOpened(state: MessagesState, { id, letter }: Replacement): void {
  const { messageDrafts, messagesToView, movedLetters, selectedMessageId } = before(state);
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
