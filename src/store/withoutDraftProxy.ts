import { isDraft, original } from '@reduxjs/toolkit';

/**
 * A long list of the state as it was before the action: reading it through the watched copy that reducers get would take
 * many times as long. For lists that this action has not changed yet.
 */
export const withoutDraftProxy = <List>(list: List): List =>
  isDraft(list) ? (original<unknown>(list) as List) : list;
