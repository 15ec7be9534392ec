import { createSelector } from '@reduxjs/toolkit';
import type { RootState } from '../../state';
import { verifyRoute } from '../run/run';
import { reverseNodeStatus } from './nodeStatus';

/**
 * Summary of the checks in the tab `key`, such as "Подпись действительна". For several files, counts each result once all checks
 * have ended.
 */
export const selectOutcome = createSelector(
  [({ documents }: RootState, key: string) => documents.reverseNodes[verifyRoute(key)]],
  (nodes = []): string | undefined => {
    const statuses = nodes.flatMap((node) => reverseNodeStatus(node) ?? []);
    const working = statuses.find(({ status }) => status === 'working');
    if (working) return working.text;
    const counts = new Map<string, number>();
    for (const { text } of statuses) counts.set(text, (counts.get(text) ?? 0) + 1);
    return [...counts].map(([text, count]) => (statuses.length > 1 ? `${text}: ${count}` : text)).join(', ');
  },
);
