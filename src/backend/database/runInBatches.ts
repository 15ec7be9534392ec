import { setImmediate as nextTurn } from 'node:timers/promises';
import type { Store } from './Store';

/** Time limit for one transaction, during which other processes cannot write and this one does not respond. */
const STEP_MS = 30;

/**
 * Calls `work` for each item, many in one transaction, and lets other tasks run between the transactions. `finish` runs at the
 * end of each transaction, for updates that its items share. An error rolls back only the current transaction, and the remaining
 * items are skipped.
 */
export async function runInBatches<Item>(
  store: Store,
  items: readonly Item[],
  work: (item: Item) => void,
  finish?: () => void,
): Promise<void> {
  for (let next = 0; next < items.length; await nextTurn())
    store.transaction(() => {
      const end = performance.now() + STEP_MS;
      do work(items[next++]!);
      while (next < items.length && performance.now() < end);
      finish?.();
    });
}
