import { setImmediate as nextTurn } from 'node:timers/promises';
import type { Store } from './Store';

/** How long other processes may have to wait before they can write, and callers before this one answers. */
const STEP_MS = 30;

/**
 * Does the work for each of the items, many in one transaction, with a pause between the transactions. What fails
 * undoes its own transaction only. `finish` ends each: what many items have in common is then done once for all.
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
