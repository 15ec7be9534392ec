import type { Store } from '../Store';
import { readParam, writeParam } from './userParams';

/** Notice about results that a web service has not accepted, and where they are saved. */
export interface Undelivered {
  readonly title: string;
  readonly text: string;
}

const NAME = 'undelivered';

const read = (store: Store): readonly Undelivered[] =>
  JSON.parse(readParam(store, NAME, true) ?? '[]') as readonly Undelivered[];

/** Stores a notice that the next start shows, because the window is already closed. */
export const noteUndelivered = (store: Store, record: Undelivered): void =>
  store.transaction(() => writeParam(store, NAME, JSON.stringify([...read(store), record])));

/** Returns all notices and deletes them. */
export const takeUndelivered = (store: Store): readonly Undelivered[] =>
  store.transaction(() => {
    const records = read(store);
    if (records.length > 0) writeParam(store, NAME, '[]');
    return records;
  });
