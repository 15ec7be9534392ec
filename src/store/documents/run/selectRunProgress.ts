import { createSelector } from '@reduxjs/toolkit';
import type { RootState } from '../../state';
import { resultRoute } from './run';

/** Progress of the run in the result tab `key`. Reaches 100 only when the backend worker has reported the result or crashed. */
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
