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

/** Rows that have not changed stay the same objects: the table does not draw them anew. */
const made = new WeakMap<ReverseNode, { readonly file: DocumentFileEntry; readonly row: VerifyRow }>();

function rowOf(node: ReverseNode, file: DocumentFileEntry): VerifyRow {
  const known = made.get(node);
  if (known?.file === file) return known.row;
  const row = { ...file, node };
  made.set(node, { file, row });
  return row;
}

/** The tree as the table shows it: each file followed by what came out of it, unless that is folded away. */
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

/** The files of these rows. What is folded away is out of reach. */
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

/** The row that a file was folded away into. */
export const rowHolding = (rows: readonly VerifyRow[], id: string): string | undefined =>
  rows.findLast(({ node }) => holds(node, id))?.id;
