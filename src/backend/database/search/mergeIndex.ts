import { ONE_DAY } from '../../../constants';
import { readParam, writeParam } from '../settings/userParams';
import type { Store } from '../Store';

/**
 * The index only marks what was removed from it: the pieces of deleted letters stay readable in the file until it is written
 * anew. For 100,000 letters that takes some seconds, and so it is done once a day at the most, in steps.
 */

/** When the first letter was removed since the index was last written anew. */
const REMOVED_SINCE = 'searchRemovedSince';
const MERGING = 'searchMerging';

/** Some milliseconds' work. */
const PAGES_AT_ONCE = 200;

export function noteRemoved(store: Store): void {
  if (!readParam(store, REMOVED_SINCE, true)) writeParam(store, REMOVED_SINCE, String(Date.now()));
}

/** Writes the index anew when it is time, for about so many milliseconds. True when there is more to do. */
export function mergeIndex(store: Store, now = Date.now(), milliseconds = 30): boolean {
  const isUnderWay = readParam(store, MERGING, true) !== undefined;
  const since = Number(readParam(store, REMOVED_SINCE, true) ?? Infinity);
  if (!isUnderWay && now - since < ONE_DAY) return false;
  return store.transaction(() => {
    const end = performance.now() + milliseconds;
    if (!isUnderWay) {
      // What is removed from now on may come too late for this time.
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

/** A negative number begins with the whole index, others go on with what was begun. False when nothing was left to do. */
function merge(store: Store, pages: number): boolean {
  const changes = () => store.row<{ count: number }>('SELECT total_changes() AS count')!.count;
  const before = changes();
  store.run("INSERT INTO PreviewText (PreviewText, rank) VALUES ('merge', ?)", pages);
  // The command itself counts as one.
  return changes() - before > 1;
}
