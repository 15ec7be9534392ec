import type { DocumentFileEntry } from '../../types/documents';
import { withoutDraftProxy } from '../withoutDraftProxy';
import type { DocumentList, DocumentsState, SeenFile } from './documentsState';
import { factsAtLastCheck, isSameDocument } from './isSameDocument';

/**
 * `documents.seen` records each listed file as the user last saw it. Rows follow every change on disk, but this record changes
 * only when a file is first listed, when the user opens or signs it or is told that it changed, or when a check finds the same
 * document. So a document that another program has replaced is noticed.
 */

const seenOf = (file: DocumentFileEntry): SeenFile => {
  const { size, mtime, signProps } = { ...file, ...factsAtLastCheck(file) };
  // Rows of attachments have no `mtime`. Their size comes from the letter, not from the file, so it cannot be compared.
  return mtime ? { size, mtime, signProps } : { signProps };
};

const entriesOf = (files: DocumentList) => files.map((file) => [file.path, seenOf(file)] as const);

/** Returns `file` with the facts that the user last saw. */
export const asSeen = (seen: DocumentsState['seen'], file: DocumentFileEntry): DocumentFileEntry => ({
  ...file,
  ...seen[file.path],
});

function listedPaths(state: DocumentsState): ReadonlySet<string> {
  const { localDocuments, attachedDocuments, uploadedForProcessFiles, processedFiles, runs } = state;
  const lists = [
    withoutDraftProxy(localDocuments),
    withoutDraftProxy(attachedDocuments),
    ...Object.values(withoutDraftProxy(uploadedForProcessFiles)),
    ...Object.values(withoutDraftProxy(processedFiles)),
    ...Object.values(withoutDraftProxy(runs)).map(({ order }) => order.files),
  ];
  return new Set(lists.flatMap((list) => (list ?? []).map(({ path }) => path)));
}

/**
 * Records those `files` that no list contains yet, and deletes the records of files that are no longer listed. Call this before
 * adding `files` to a list, or else they are not recorded.
 */
export function noteListed(state: DocumentsState, files: DocumentList): void {
  const listed = listedPaths(state);
  const known = Object.entries(withoutDraftProxy(state.seen)).filter(([path]) => listed.has(path));
  const added = files.filter(({ path }) => !listed.has(path));
  state.seen = Object.fromEntries([...known, ...entriesOf(added)]);
}

export function noteSeen(state: DocumentsState, { files }: { readonly files: DocumentList }): void {
  state.seen = { ...withoutDraftProxy(state.seen), ...Object.fromEntries(entriesOf(files)) };
}

/** Records checked files that still hold the document that the user saw. Failed checks are skipped, because they read no file. */
export const noteChecked = (state: DocumentsState, { files }: { readonly files: DocumentList }): void => {
  const { seen } = state;
  const same = files.filter(
    (file) => factsAtLastCheck(file) && isSameDocument(asSeen(withoutDraftProxy(seen), file), file),
  );
  if (same.length > 0) noteSeen(state, { files: same });
};
