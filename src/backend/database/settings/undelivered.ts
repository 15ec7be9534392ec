import type { Store } from '../Store';
import { readParam, writeParam } from './userParams';

/** What a web service has not taken, and where it lies. */
export interface Undelivered {
  readonly title: string;
  readonly text: string;
}

const NAME = 'undelivered';

const read = (store: Store): readonly Undelivered[] =>
  JSON.parse(readParam(store, NAME, true) ?? '[]') as readonly Undelivered[];

/** For the next start: the program ends, and nobody sees its window any more. */
export const noteUndelivered = (store: Store, record: Undelivered): void =>
  store.transaction(() => writeParam(store, NAME, JSON.stringify([...read(store), record])));

/** Gives each once. */
export const takeUndelivered = (store: Store): readonly Undelivered[] =>
  store.transaction(() => {
    const records = read(store);
    if (records.length > 0) writeParam(store, NAME, '[]');
    return records;
  });
