import { createSelector } from '@reduxjs/toolkit';
import type { DocumentFileEntry } from '../../../types/documents';
import type { RootState } from '../../state';
import type { DocumentList } from '../documentsState';
import type { ResultRow } from '../run/failures';
import type { ShownDocuments } from '../lists';
import type { Nodes, ReverseNode } from './reverseNode';

/** A file of the tab with its place in the tree. */
export interface VerifyRow extends ResultRow {
  readonly node: ReverseNode;
}

const NO_FILES: DocumentList = [];
const NO_NODES: Nodes = [];

/** Reuses the objects of unchanged rows, so that the table does not render them again. */
const made = new WeakMap<ReverseNode, { readonly file: DocumentFileEntry; readonly row: VerifyRow }>();

function rowOf(node: ReverseNode, file: DocumentFileEntry): VerifyRow {
  const known = made.get(node);
  if (known?.file === file) return known.row;
  const row = { ...file, node };
  made.set(node, { file, row });
  return row;
}

/** Visible rows of the tree: each file, followed by what was extracted from it, unless that is collapsed. */
export const selectRowsInView = createSelector(
  [
    ({ documents }: RootState, route: string) => documents.reverseNodes[route] ?? NO_NODES,
    ({ documents }: RootState, route: string) => documents.uploadedForProcessFiles[route] ?? NO_FILES,
  ],
  (nodes, files): readonly VerifyRow[] => {
    const byId = new Map(files.map((file) => [file.id, file]));
    const walk = (level: Nodes): VerifyRow[] =>
      level.flatMap((node) => {
        const file = byId.get(node.id);
        if (!file) return [];
        return [rowOf(node, file), ...(node.state.expanded ? walk(node.children) : [])];
      });
    return walk(nodes);
  },
);

/** Files of the visible rows. Collapsed rows are left out, so that no action affects them. */
export const selectFilesInView = createSelector(
  [selectRowsInView, ({ documents }: RootState, route: string) => documents.uploadedForProcessFiles[route]],
  (rows, files = NO_FILES): ShownDocuments => {
    const byId = new Map(files.map((file) => [file.id, file]));
    const docs = rows.flatMap(({ id }) => byId.get(id) ?? []);
    return { docs, ids: docs.map(({ id }) => id) };
  },
);

const holds = (node: ReverseNode, id: string): boolean =>
  node.id === id || node.children.some((child) => holds(child, id));

/** Returns the id of the file's row or, if that is hidden in a collapsed branch, of the nearest visible row above it. */
export const rowHolding = (rows: readonly VerifyRow[], id: string): string | undefined =>
  rows.findLast(({ node }) => holds(node, id))?.id;
