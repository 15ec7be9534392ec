import type { DocumentFileEntry } from '../../../types/documents';
import type { DocumentsState } from '../documentsState';
import { changeNode, type Nodes, type ReverseNode } from './reverseNode';

const nodeOf = ({ id, name }: DocumentFileEntry, parent?: ReverseNode): ReverseNode => ({
  id,
  name,
  state: { expanded: false },
  children: [],
  signProps: [],
  level: parent ? parent.level + 1 : 0,
  firstLevelId: parent?.firstLevelId ?? id,
});

export interface TreeChange {
  readonly fullRoute: string;
  readonly file?: DocumentFileEntry;
  /** Many at once. */
  readonly files?: readonly DocumentFileEntry[];
  readonly parent?: Pick<DocumentFileEntry, 'id'>;
  /** Takes the place of the whole tree. */
  readonly reverseNodes?: Nodes;
}

/** Adds files below their parent; without one that is in the tree, each file once at the head of a branch. */
export function changeReverseDocs(state: DocumentsState, change: TreeChange): void {
  const { fullRoute, file, parent, reverseNodes } = change;
  const nodes = state.reverseNodes[fullRoute] ?? [];
  const files = change.files ?? (file ? [file] : []);
  let tree = reverseNodes ?? nodes;
  if (!reverseNodes && parent) {
    tree = changeNode(nodes, parent.id, (node) => ({
      ...node,
      children: [...node.children, ...files.map((child) => nodeOf(child, node))],
    }));
  }
  if (!reverseNodes && tree === nodes) {
    const known = new Set(nodes.map(({ id }) => id));
    tree = [...nodes, ...files.filter(({ id }) => !known.has(id)).map((head) => nodeOf(head))];
  }
  state.reverseNodes[fullRoute] = tree;
}

function changeIn(
  state: DocumentsState,
  fullRoute: string,
  id: string,
  change: (node: ReverseNode) => ReverseNode,
): void {
  const nodes = state.reverseNodes[fullRoute];
  if (nodes) state.reverseNodes[fullRoute] = changeNode(nodes, id, change);
}

export interface StepMarks {
  readonly encryptStatus?: boolean;
  readonly unzipStatus?: boolean;
  readonly removeSign?: boolean;
  readonly error?: boolean;
}

/** Opens the node. Marks that are not given stay, but for a failure: the next step forgets it. */
export function changeReverseFileInfo(
  state: DocumentsState,
  { fileId, fullRoute, error = false, ...marks }: StepMarks & { fileId: string; fullRoute: string },
): void {
  const given = Object.fromEntries(Object.entries(marks).filter(([, mark]) => mark !== undefined));
  changeIn(state, fullRoute, fileId, (node) => ({ ...node, ...given, error, state: { expanded: true } }));
}

export function blockReverseFile(
  state: DocumentsState,
  { nodeId, fullRoute, block }: { nodeId: string; fullRoute: string; block: boolean },
): void {
  changeIn(state, fullRoute, nodeId, (node) => ({ ...node, blockProcess: block }));
}

/** Only whole branches can go. */
export function removeBranchInTree(
  state: DocumentsState,
  { fullRoute, branchId }: { fullRoute: string; branchId: string },
): void {
  const nodes = state.reverseNodes[fullRoute];
  if (nodes) state.reverseNodes[fullRoute] = nodes.filter(({ id }) => id !== branchId);
}
