/*
 * Keeps the `firstStart` parameter: while it is missing or empty, `checkFirstStart` returns true.
 */
import type { Store } from '../Store';
import { readParam, writeParam } from './userParams';

export const checkFirstStart = (store: Store): boolean => !readParam(store, 'firstStart', true);

export function addFirstStart(store: Store): true {
  writeParam(store, 'firstStart', '1');
  return true;
}
