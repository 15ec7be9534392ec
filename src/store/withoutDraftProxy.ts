import { isDraft, original } from '@reduxjs/toolkit';

/**
 * Inside a reducer, returns the original list instead of Immer's proxy, which is many times slower to read. Do not use it for
 * lists that the current action has already changed.
 */
export const withoutDraftProxy = <List>(list: List): List =>
  isDraft(list) ? (original<unknown>(list) as List) : list;
