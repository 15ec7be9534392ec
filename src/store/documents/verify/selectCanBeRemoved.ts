/*
 * Decides whether the chosen files may be removed, by looking up the top-level ancestor of each in
 * the tab's tree.
 */
import { createSelector } from '@reduxjs/toolkit';
import type { RootState } from '../../state';
import type { DocumentList } from '../documentsState';
import type { Nodes } from './reverseNode';

const headsOf = (nodes: Nodes): [id: string, head: string][] =>
  nodes.flatMap(({ id, firstLevelId, children }) => [
    [id, firstLevelId] as [string, string],
    ...headsOf(children),
  ]);

/** Extracted files can be removed only together with the top-level file that they came from. */
export const selectCanBeRemoved = createSelector(
  [
    ({ documents }: RootState, route: string) => documents.reverseNodes[route],
    (_: RootState, _route: string, chosen: DocumentList) => chosen,
  ],
  (nodes = [], chosen): boolean => {
    // With zip holding a.txt, choosing a.txt alone gives false, while choosing zip, or both, gives
    // true, because a top-level file is its own head.
    const heads = new Map(headsOf(nodes));
    const ids = new Set(chosen.map(({ id }) => id));
    return chosen.length > 0 && chosen.every(({ id }) => ids.has(heads.get(id) ?? ''));
  },
);
