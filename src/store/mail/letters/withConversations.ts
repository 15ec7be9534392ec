import { groupByKey } from '../../../shared/lists';
import { previewToMail } from '../../../shared/mail/mailMessages';
import type { MailMessage } from '../../../types/mailMessage';
import { invokeBackend } from '../../requests/invokeBackend';

/** What rows stand for when an action begins, or the question that leads to it. */
export interface Taken {
  readonly letters: readonly MailMessage[];
  /** So many conversations are others by now than their rows show. None of their letters is taken. */
  readonly changed: number;
}

/** Copies of a letter lie in several folders. What shares its Message-ID with another in the same folder is another letter. */
function countLetters(copies: readonly MailMessage[]): number {
  const together = groupByKey(copies, ({ id, Message_ID }) => Message_ID || id);
  const mostInFolder = (some: readonly MailMessage[]) =>
    Math.max(...[...groupByKey(some, ({ Folder_ID }) => Folder_ID).values()].map(({ length }) => length));
  return [...together.values()].reduce((sum, some) => sum + mostInFolder(some), 0);
}

/**
 * The letters that are seen of a conversation by its last one. What has come since is no concern of an action on it, and nothing
 * comes back when it has been joined with another one, or has lost that letter.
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
 * Letters with the earlier ones of their conversations, in all folders or such as are meant. Each is the last one that the user
 * sees of its own.
 */
export async function withConversations(
  letters: readonly MailMessage[],
  isMeant: (letter: MailMessage) => boolean = () => true,
): Promise<Taken> {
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
