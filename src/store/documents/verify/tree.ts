import type { DocumentFileEntry } from '../../../types/documents';
import { withoutDraftProxy } from '../../withoutDraftProxy';
import type { DocumentsState } from '../documentsState';
import { saveUploadedForProcessFiles } from '../tab/files';
import { changeNode, changeNodes, type Nodes, type ReverseNode } from './reverseNode';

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
  readonly files?: readonly DocumentFileEntry[];
  readonly parent?: Pick<DocumentFileEntry, 'id'>;
  /** Replaces the whole tree. */
  readonly reverseNodes?: Nodes;
}

/** Adds files below `parent`. If the tree has no such node, adds them at the top level, unless they are already there. */
export function changeReverseDocs(state: DocumentsState, change: TreeChange): void {
  const { fullRoute, file, parent, reverseNodes } = change;
  const nodes = withoutDraftProxy(state.reverseNodes[fullRoute]) ?? [];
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

type Ids = string | readonly string[];

function changeIn(
  state: DocumentsState,
  fullRoute: string,
  ids: Ids,
  change: (node: ReverseNode) => ReverseNode,
): void {
  const nodes = withoutDraftProxy(state.reverseNodes[fullRoute]);
  const changes = (typeof ids === 'string' ? [ids] : ids).map((id) => [id, change] as const);
  if (nodes) state.reverseNodes[fullRoute] = changeNodes(nodes, new Map(changes));
}

export interface StepMarks {
  readonly encryptStatus?: boolean;
  readonly unzipStatus?: boolean;
  readonly removeSign?: boolean;
  readonly error?: boolean;
  readonly reason?: string;
}

/**
 * Expands nodes and updates the state of their steps. Fields that are not given stay unchanged, except `error`, which is reset.
 */
export function changeReverseFileInfo(
  state: DocumentsState,
  { fileId, fullRoute, error = false, ...marks }: StepMarks & { fileId: Ids; fullRoute: string },
): void {
  const given = Object.fromEntries(Object.entries(marks).filter(([, mark]) => mark !== undefined));
  changeIn(state, fullRoute, fileId, (node) => ({ ...node, ...given, error, state: { expanded: true } }));
}

/** Result of one extraction step. `files` are the extracted files. */
export interface StepEnd extends StepMarks {
  readonly fileId: string;
  readonly files: readonly DocumentFileEntry[];
}

/** Adds extracted files to the list of the tab, and to its tree below their sources. */
export function endReverseSteps(
  state: DocumentsState,
  { fullRoute, ends }: { fullRoute: string; ends: readonly StepEnd[] },
): void {
  const nodes = withoutDraftProxy(state.reverseNodes[fullRoute]);
  // The tab is already closed.
  if (!nodes) return;
  saveUploadedForProcessFiles(state, { fullRoute, data: ends.flatMap(({ files }) => files) });
  const changes = ends.map(({ fileId, files, ...marks }) => {
    const change = (node: ReverseNode): ReverseNode => ({
      ...node,
      ...marks,
      blockProcess: false,
      children: [...node.children, ...files.map((file) => nodeOf(file, node))],
    });
    return [fileId, change] as const;
  });
  state.reverseNodes[fullRoute] = changeNodes(nodes, new Map(changes));
}

/** No step can start on a blocked node. */
export function blockReverseFile(
  state: DocumentsState,
  { nodeId, fullRoute, block }: { nodeId: Ids; fullRoute: string; block: boolean },
): void {
  changeIn(state, fullRoute, nodeId, (node) => ({ ...node, blockProcess: block }));
}

const idsIn = (nodes: Nodes): string[] => nodes.flatMap(({ id, children }) => [id, ...idsIn(children)]);

/** Removes top-level files, together with everything that was extracted from them. */
export function removeBranchInTree(
  state: DocumentsState,
  { fullRoute, branchId }: { fullRoute: string; branchId: Ids },
): void {
  const nodes = withoutDraftProxy(state.reverseNodes[fullRoute]);
  if (!nodes) return;
  const heads = new Set(typeof branchId === 'string' ? [branchId] : branchId);
  const gone = idsIn(nodes.filter(({ id }) => heads.has(id)));
  state.reverseNodes[fullRoute] = nodes.filter(({ id }) => !heads.has(id));
  removeFiles(state, fullRoute, gone);
}

/** Removes what was extracted from changed files, and resets failed steps, so that the next click extracts the files again. */
export function removeContents(
  state: DocumentsState,
  { fullRoute, fileId }: { fullRoute: string; fileId: readonly string[] },
): void {
  const gone: string[] = [];
  changeIn(state, fullRoute, fileId, (node) => {
    for (const id of idsIn(node.children)) gone.push(id);
    const steps = { encryptStatus: undefined, unzipStatus: undefined, removeSign: undefined, error: false };
    const isOpened = node.children.length > 0 || node.error;
    return isOpened ? { ...node, ...steps, children: [], state: { expanded: false } } : node;
  });
  removeFiles(state, fullRoute, gone);
}

function removeFiles(state: DocumentsState, fullRoute: string, ids: readonly string[]): void {
  if (ids.length === 0) return;
  const gone = new Set(ids);
  const stays = (id: string): boolean => !gone.has(id);
  const {
    uploadedForProcessFiles: files,
    idsOfCheckedDocuments: ticks,
    selectedDocumentId: selected,
  } = state;
  if (files[fullRoute]) files[fullRoute] = files[fullRoute].filter(({ id }) => stays(id));
  if (ticks[fullRoute]) ticks[fullRoute] = ticks[fullRoute].filter(stays);
  if (gone.has(selected[fullRoute] ?? '')) selected[fullRoute] = '';
}
