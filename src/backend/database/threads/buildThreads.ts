import type { ErrorMsg } from '../../../types/errors';
import type { PreviewRow } from '../../../types/messagePreview';
import { asErrorMsg } from '../../failure';
import { runInBatches } from '../runInBatches';
import { hasRow } from '../statements';
import type { Store } from '../Store';
import { trySavepoint } from '../trySavepoint';
import { ThreadChanges } from './ThreadChanges';

/** Result of `buildThreads` for one letter. */
export interface ThreadResult {
  readonly status: boolean;
  readonly messageId: string | null;
  readonly msgId: number;
  readonly suberrors: readonly ErrorMsg[];
}

const WITHOUT_THREAD = 'threadId IS NULL AND isReport <> 1';

/**
 * Finds or creates a conversation for every letter without one, except delivery and read receipts (`isReport`). A failure affects
 * only its own letter.
 */
export async function buildThreads(store: Store): Promise<ThreadResult[]> {
  const letters = store.rows<Pick<PreviewRow, 'id' | 'messageId'>>(
    `SELECT id, messageId FROM Preview WHERE ${WITHOUT_THREAD} ORDER BY id`,
  );
  const results: ThreadResult[] = [];
  const threads = new ThreadChanges(store);
  await runInBatches(
    store,
    letters,
    ({ id: msgId, messageId }) => {
      // Since the query, the letter may have been deleted, or added to a conversation by another process.
      if (!hasRow(store, `SELECT 1 FROM Preview WHERE id = ? AND ${WITHOUT_THREAD}`, msgId)) return;
      const joined = trySavepoint(store, () => threads.join(msgId));
      const title = 'Не удалось создать цепочку для сообщения';
      results.push({
        status: joined.status === 'fulfilled',
        messageId,
        msgId,
        suberrors:
          joined.status === 'fulfilled' ? [] : [asErrorMsg(joined.reason, 'threadForMessage', { title })],
      });
    },
    () => threads.finish(),
  );
  return results;
}
