import { ONE_DAY } from '../../../constants';
import { readParam, writeParam } from '../settings/userParams';
import type { Store } from '../Store';

/**
 * SQLite only marks entries of the search index as deleted: parts of deleted letters stay readable in the file until the index is
 * rewritten. This takes seconds for 100,000 letters, so it is done at most once a day, in steps.
 */

/** Setting: time of the first deletion since the index was last rewritten. */
const REMOVED_SINCE = 'searchRemovedSince';
const MERGING = 'searchMerging';

/** Pages of the index per step, a few milliseconds of work. */
const PAGES_AT_ONCE = 200;

export function noteIndexRemoval(store: Store): void {
  if (!readParam(store, REMOVED_SINCE, true)) writeParam(store, REMOVED_SINCE, String(Date.now()));
}

/** Rewrites the index if it is time for that, for about `milliseconds`. Returns true if there is more to do. */
export function mergeIndex(store: Store, now = Date.now(), milliseconds = 30): boolean {
  const isUnderWay = readParam(store, MERGING, true) !== undefined;
  const since = Number(readParam(store, REMOVED_SINCE, true) ?? Infinity);
  if (!isUnderWay && now - since < ONE_DAY) return false;
  return store.transaction(() => {
    const end = performance.now() + milliseconds;
    if (!isUnderWay) {
      // Delete the stored time of the first deletion (`REMOVED_SINCE`). This rewrite may miss letters that are deleted while it
      // runs. The first of these deletions stores a new time, which causes another rewrite.
      forget(store, REMOVED_SINCE);
      writeParam(store, MERGING, '1');
      merge(store, -PAGES_AT_ONCE);
    }
    let isMore = true;
    do isMore = merge(store, PAGES_AT_ONCE);
    while (isMore && performance.now() < end);
    if (!isMore) forget(store, MERGING);
    return isMore;
  });
}

const forget = (store: Store, param: string) => store.run('DELETE FROM user_params WHERE name = ?', param);

/** Negative `pages` start a rewrite of the whole index, positive ones continue it. Returns false if nothing was left to do. */
function merge(store: Store, pages: number): boolean {
  const changes = () => store.row<{ count: number }>('SELECT total_changes() AS count')!.count;
  const before = changes();
  store.run("INSERT INTO PreviewText (PreviewText, rank) VALUES ('merge', ?)", pages);
  // The INSERT itself counts as one change.
  return changes() - before > 1;
}
