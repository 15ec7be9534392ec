import { factsDiffer } from '../../../shared/files/factsDiffer';
import type { DocumentFileEntry } from '../../../types/documents';
import { withoutDraftProxy } from '../../withoutDraftProxy';
import type { DocumentList, DocumentsState } from '../documentsState';
import { noteListed, noteSeen } from '../seen';

/** Reducers for the Archive, its ticks, and the panel that adds documents to a tab. */

const byPath = (files: DocumentList): ReadonlyMap<string, DocumentFileEntry> =>
  new Map(files.map((file) => [file.path, file]));

/** Copies earlier check results into a newly read list, unless the file or the document that it signs has changed. */
function withFindings(files: DocumentList, earlier: DocumentList): DocumentList {
  const [now, before] = [byPath(files), byPath(earlier)];
  const hasChanged = (path: string): boolean => {
    const [current, old] = [now.get(path), before.get(path)];
    // Compare ids as well, because a path may now belong to another letter's attachment. `factsDiffer` could miss that: it can
    // compare little more than the sizes of attachments, and these may be equal.
    return current?.id !== old?.id || (current && old ? factsDiffer(old, current) : false);
  };
  return files.map((listed) => {
    const old = before.get(listed.path);
    const { signProps, xmlProps, chosenDocument } = old?.id === listed.id ? old : {};
    const file = { ...listed, ...(chosenDocument !== undefined && { chosenDocument }) };
    if ((!signProps && xmlProps === undefined) || hasChanged(file.path)) return file;
    const document = signProps?.[0]?.originalFile;
    if (document && hasChanged(document)) return file;
    return { ...file, signProps: file.signProps ?? signProps, xmlProps };
  });
}

/** Replaces the list, and unticks deleted files. */
export function saveLocalDocuments(state: DocumentsState, files: DocumentList): void {
  const earlier = withoutDraftProxy(state.localDocuments);
  const [now, before] = [byPath(files), byPath(earlier)];
  noteListed(state, files);
  state.localDocuments = withFindings(files, earlier);
  state.idsOfSelectedLocalDocuments = state.idsOfSelectedLocalDocuments.filter(
    (id) => now.has(id) || !before.has(id),
  );
}

export function saveAttachedDocuments(state: DocumentsState, files: DocumentList): void {
  const earlier = withoutDraftProxy(state.attachedDocuments);
  const before = byPath(earlier);
  // Record new attachments as seen. Some may have the path of an attachment that was deleted with its letter, and must not be
  // compared with that one. Other lists do not contain these paths.
  noteSeen(state, { files: files.filter(({ id, path }) => before.get(path)?.id !== id) });
  state.attachedDocuments = withFindings(files, earlier);
}

/** A list of ids replaces all ticks. A single id is added to them. */
export function addToListOfSelectedLocalDocuments(
  state: DocumentsState,
  id: string | readonly string[],
): void {
  const ticked = state.idsOfSelectedLocalDocuments;
  if (typeof id !== 'string') state.idsOfSelectedLocalDocuments = id;
  else if (!ticked.includes(id)) state.idsOfSelectedLocalDocuments = [...ticked, id];
}

export function removeFromListOfSelectedLocalDocuments(state: DocumentsState, id: string): void {
  state.idsOfSelectedLocalDocuments =
    id === 'all' ? [] : state.idsOfSelectedLocalDocuments.filter((selected) => selected !== id);
}

export function removeLocalDocuments(state: DocumentsState, ids: readonly string[]): void {
  const gone = new Set(ids);
  state.localDocuments = withoutDraftProxy(state.localDocuments).filter(({ id }) => !gone.has(id));
  state.idsOfSelectedLocalDocuments = state.idsOfSelectedLocalDocuments.filter((id) => !gone.has(id));
}

/** Without `type`, the panel keeps its type. */
export function changeSettingsDocumentsPanel(
  state: DocumentsState,
  { showPanel, type }: DocumentsState['settingsDocumentsPanel'],
): void {
  state.settingsDocumentsPanel = { ...state.settingsDocumentsPanel, showPanel, ...(type && { type }) };
}
