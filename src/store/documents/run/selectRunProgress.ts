import { createSelector } from '@reduxjs/toolkit';
import type { RootState } from '../../state';
import { resultRoute } from './run';

/** How far the run of a result tab has come, by the tab's key. It is done once the worker has said how it went. */
export const selectRunProgress = createSelector(
  [
    ({ documents }: RootState, key: string) => documents.processingLine[resultRoute(key)]?.percentsOfDone,
    ({ documents }: RootState, key: string) => documents.processResultStatus[resultRoute(key)],
  ],
  (percentsOfDone, status) =>
    percentsOfDone === undefined
      ? undefined
      : { percentsOfDone: status ? 100 : Math.min(percentsOfDone, 99), status: status ?? '' },
);
