/*
 * Opens or folds a tree row, and hands a row without children to extraction, which also expands
 * it.
 */
import type { AppThunk } from '../../state';
import { documentsActions } from '../documentsSlice';
import type { VerifyRow } from './rowsInView';
import { changeNode } from './reverseNode';
import { extractContents } from './extractContents';

/** Expands or collapses a file. The first time, extracts its contents. */
export const toggleNode =
  (fullRoute: string, file: VerifyRow, expanded: boolean): AppThunk =>
  (dispatch, getState) => {
    // `expanded` is ignored here. Repeated clicks do no harm, since `extractContents` skips
    // blocked nodes and those that cannot be expanded.
    if (file.node.children.length === 0) {
      dispatch(documentsActions.changeSelectedDocumentId({ fullRoute, documentId: file.id }));
      void dispatch(extractContents(fullRoute, [file]));
      return;
    }
    const nodes = getState().documents.reverseNodes[fullRoute] ?? [];
    const reverseNodes = changeNode(nodes, file.id, (node) => ({ ...node, state: { expanded } }));
    dispatch(documentsActions.changeReverseDocs({ fullRoute, reverseNodes }));
  };
