import type { Store } from './Store';

/**
 * Runs a part of a transaction, one letter's share for instance; when it fails, the rest goes on without it. A failure
 * that has undone the whole transaction, as that of a full disk, is thrown.
 */
export function trySavepoint<T>(store: Store, part: () => T): PromiseSettledResult<T> {
  try {
    return { status: 'fulfilled', value: store.transaction(part) };
  } catch (reason) {
    if (!store.isInTransaction) throw reason;
    return { status: 'rejected', reason };
  }
}
