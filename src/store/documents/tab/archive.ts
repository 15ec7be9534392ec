import { factsDiffer } from '../../../shared/files/factsDiffer';
import type { DocumentFileEntry } from '../../../types/documents';
import { withoutDraftProxy } from '../../withoutDraftProxy';
import type { DocumentList, DocumentsState } from '../documentsState';
import { noteListed, noteSeen } from '../seen';

/** Changes to the archive, to the choice in it, and to the panel that adds documents to a tab. */

const byPath = (files: DocumentList): ReadonlyMap<string, DocumentFileEntry> =>
  new Map(files.map((file) => [file.path, file]));

/**
 * A list that was read anew, with what checks have found out about its files: that holds as long as neither the file nor the
 * document that it signs has changed.
 */
function withFindings(files: DocumentList, earlier: DocumentList): DocumentList {
  const [now, before] = [byPath(files), byPath(earlier)];
  const hasChanged = (path: string): boolean => {
    const [current, old] = [now.get(path), before.get(path)];
    // The attachment of another letter may have got the path; of attachments little more than the size is known.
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

/** Files that have gone lose their ticks. */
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
  // No other list holds these paths, and the attachment of another letter may have got one.
  noteSeen(state, { files: files.filter(({ id, path }) => before.get(path)?.id !== id) });
  state.attachedDocuments = withFindings(files, earlier);
}

/** A list takes the place of the ticks, one id joins them. */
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

/** The kind of panel stays when none is named. */
export function changeSettingsDocumentsPanel(
  state: DocumentsState,
  { showPanel, type }: DocumentsState['settingsDocumentsPanel'],
): void {
  state.settingsDocumentsPanel = { ...state.settingsDocumentsPanel, showPanel, ...(type && { type }) };
}
