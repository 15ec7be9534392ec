import { groupByKey } from '../../../shared/lists';
import { previewToMail } from '../../../shared/mail/mailMessages';
import type { MailMessage } from '../../../types/mailMessage';
import { invokeBackend } from '../../requests/invokeBackend';

/** The letters that an action on rows of a list applies to. */
export interface ActionLetters {
  readonly letters: readonly MailMessage[];
  /** Number of conversations that have changed since the user saw them. `letters` has none of their letters. */
  readonly changed: number;
}

/** Counts copies in several folders as one letter. Letters with the same Message-ID in the same folder are different letters. */
function countLetters(copies: readonly MailMessage[]): number {
  const together = groupByKey(copies, ({ id, Message_ID }) => Message_ID || id);
  const mostInFolder = (some: readonly MailMessage[]) =>
    Math.max(...[...groupByKey(some, ({ Folder_ID }) => Folder_ID).values()].map(({ length }) => length));
  return [...together.values()].reduce((sum, some) => sum + mostInFolder(some), 0);
}

/**
 * The letters of a conversation that the user has seen: those up to `last`. Returns undefined if the conversation has lost that
 * letter or was merged with another one.
 */
function seenOf(
  last: MailMessage,
  conversation: readonly MailMessage[],
  isMeant: (letter: MailMessage) => boolean,
): readonly MailMessage[] | undefined {
  if (!conversation.some(({ id }) => id === last.id)) return undefined;
  const seen = conversation.filter((letter) => (letter.Date ?? '') <= (last.Date ?? '') && isMeant(letter));
  const { chainLength } = last;
  const isAsShown = !chainLength || conversation[0]?.chainLength === chainLength;
  return isAsShown || countLetters(seen) <= chainLength ? seen : undefined;
}

/**
 * Returns `letters` and all earlier letters of their conversations, from all folders, except those that `isMeant` rejects. Each
 * of `letters` must be the last one that the user sees of its conversation.
 */
export async function withConversations(
  letters: readonly MailMessage[],
  isMeant: (letter: MailMessage) => boolean = () => true,
): Promise<ActionLetters> {
  const single = letters.filter(({ threadId }) => !threadId);
  const lastOf = new Map(letters.map((letter) => [letter.threadId, letter]));
  lastOf.delete(0);
  if (lastOf.size === 0) return { letters: single, changed: 0 };
  const stored = previewToMail(await invokeBackend('getMessagesThreadsById', [...lastOf.keys()]));
  const conversations = groupByKey(stored, ({ threadId }) => threadId);
  const seen = [...lastOf].map(([threadId, last]) =>
    seenOf(last, conversations.get(threadId) ?? [], isMeant),
  );
  return {
    letters: [...single, ...seen.flatMap((some) => some ?? [])],
    changed: seen.filter((some) => !some).length,
  };
}
