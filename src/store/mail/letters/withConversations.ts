import { groupByKey } from '../../../shared/lists';
import { previewToMail } from '../../../shared/mailMessages';
import type { MailMessage } from '../../../types/mailMessage';
import { invokeBackend } from '../../requests/invokeBackend';

/** Copies of a letter follow one another. */
function upTo(last: MailMessage | undefined, conversation: readonly MailMessage[]): readonly MailMessage[] {
  const place = conversation.findLastIndex(
    ({ id, Message_ID }) => id === last?.id || (Message_ID && Message_ID === last?.Message_ID),
  );
  return place === -1 ? conversation : conversation.slice(0, place + 1);
}

/**
 * Letters with the earlier ones of their conversations, in all folders. Each is the last one that the user sees of its
 * conversation: what has come since is no concern of an action on it.
 */
export async function withConversations(letters: readonly MailMessage[]): Promise<readonly MailMessage[]> {
  const single = letters.filter(({ threadId }) => !threadId);
  const lastOf = new Map(letters.map((letter) => [letter.threadId, letter]));
  const threadIds = [...lastOf.keys()].flatMap((id) => id || []);
  if (threadIds.length === 0) return single;
  const stored = previewToMail(await invokeBackend('getMessagesThreadsById', threadIds));
  const conversations = groupByKey(stored, ({ threadId }) => threadId);
  return [...single, ...[...conversations].flatMap(([id, all]) => upTo(lastOf.get(id), all))];
}
