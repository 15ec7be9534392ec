import type { PreviewRow } from '../../../types/messagePreview';
import type { Store } from '../Store';
import { addMessageToThread, createSingleMessageThread, mergeThreads } from './changeThreads';
import { buildThreadByIdAndAccount, FOLDERS_APART } from './findThreads';
import { renewThreadLinks } from './threadLinks';

type Letter = Pick<PreviewRow, 'messageId' | 'accountId'> & { readonly folderFlags: number | null };

/**
 * Puts a letter where it belongs: into the thread of the letters that it hangs together with, which may join several
 * threads, or into one of its own. Gives the thread's id. All in one transaction, so that no other process merges a
 * thread away that was just found.
 */
export function threadMessage(store: Store, msgId: number): number {
  return store.transaction(() => {
    const threadId = joinConversation(store, msgId) ?? createSingleMessageThread(store, msgId);
    renewThreadLinks(store, threadId);
    return threadId;
  });
}

function joinConversation(store: Store, msgId: number): number | undefined {
  const [letter] = store.executeQuery<Letter>(
    `SELECT messageId, letter.accountId, folder.flags AS folderFlags
     FROM Preview AS letter LEFT JOIN Folder AS folder ON folder.id = letter.folderId WHERE letter.id = ?`,
    true,
    msgId,
  );
  if (!letter?.messageId || !letter.accountId || (letter.folderFlags ?? 0) & FOLDERS_APART) return undefined;
  const related = buildThreadByIdAndAccount(store, letter.messageId, letter.accountId, true);
  const kept = mergeThreads(
    store,
    related.flatMap(({ threadId }) => threadId ?? []),
  );
  if (kept !== undefined) addMessageToThread(store, msgId, kept);
  return kept;
}
