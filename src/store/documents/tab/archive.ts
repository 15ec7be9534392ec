import type { DocumentsState } from '../documentsState';

/** Changes to the archive, to the choice in it, and to the panel that adds documents to a tab. */

export function addToListOfSelectedLocalDocuments(state: DocumentsState, id: string): void {
  if (!state.idsOfSelectedLocalDocuments.includes(id)) {
    state.idsOfSelectedLocalDocuments = [...state.idsOfSelectedLocalDocuments, id];
  }
}

export function removeFromListOfSelectedLocalDocuments(state: DocumentsState, id: string): void {
  state.idsOfSelectedLocalDocuments =
    id === 'all' ? [] : state.idsOfSelectedLocalDocuments.filter((selected) => selected !== id);
}

export function removeLocalDocuments(state: DocumentsState, ids: readonly string[]): void {
  const gone = new Set(ids);
  state.localDocuments = state.localDocuments.filter(({ id }) => !gone.has(id));
  state.idsOfSelectedLocalDocuments = state.idsOfSelectedLocalDocuments.filter((id) => !gone.has(id));
}

/** The kind of panel stays when none is named. */
export function changeSettingsDocumentsPanel(
  state: DocumentsState,
  { showPanel, type }: DocumentsState['settingsDocumentsPanel'],
): void {
  state.settingsDocumentsPanel = { ...state.settingsDocumentsPanel, showPanel, ...(type && { type }) };
}
