import type { Store } from './Store';

/**
 * Runs a part of a transaction, for example the work for one letter. If it fails, only this part is rolled back. Throws if the
 * failure has rolled back the whole transaction, as a full disk does.
 */
export function trySavepoint<T>(store: Store, part: () => T): PromiseSettledResult<T> {
  try {
    return { status: 'fulfilled', value: store.transaction(part) };
  } catch (reason) {
    if (!store.isInTransaction) throw reason;
    return { status: 'rejected', reason };
  }
}
