/*
 * Works out from the old and new ticks which files the user has just changed, and carries each
 * change down through expanded branches.
 */
import type { AppThunk } from '../../state';
import { documentsActions } from '../documentsSlice';
import type { Nodes } from './reverseNode';

/** Ticking or unticking a file does the same to all visible rows below it. */
export const tickBranches =
  (fullRoute: string, ticked: readonly string[]): AppThunk =>
  (dispatch, getState) => {
    const { documents } = getState();
    const before = new Set(documents.idsOfCheckedDocuments[fullRoute]);
    const after = new Set(ticked);
    const fileId = new Set(ticked);
    const walk = (nodes: Nodes, ofBranch?: boolean): void => {
      for (const { id, state, children } of nodes) {
        const isTicked = after.has(id);
        // A change inherited from above wins over the row's own state. Unticking a while b below
        // it stays in `ticked` therefore also drops b.
        const change = ofBranch ?? (isTicked === before.has(id) ? undefined : isTicked);
        if (change === true) fileId.add(id);
        if (change === false) fileId.delete(id);
        // Below a collapsed node nothing is inherited, so hidden files keep their ticks.
        walk(children, state.expanded ? change : undefined);
      }
    };
    walk(documents.reverseNodes[fullRoute] ?? []);
    dispatch(documentsActions.addToListOfCheckedDocuments({ fullRoute, fileId: [...fileId] }));
  };
