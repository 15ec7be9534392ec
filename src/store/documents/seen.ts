import type { DocumentFileEntry } from '../../types/documents';
import { withoutDraftProxy } from '../withoutDraftProxy';
import type { DocumentList, DocumentsState, SeenFile } from './documentsState';
import { factsIn, isSameDocument } from './isSameDocument';

/**
 * `documents.seen` records each listed file as the user knows it. Rows are renewed whenever files change; this record changes only if a
 * file comes into the first list that holds it, if the user opens or signs it or is told that it changed, or if a check finds the same
 * document in it. So the record still tells what the user has read when other programs put another document into its place.
 */

const seenOf = (file: DocumentFileEntry): SeenFile => {
  const { size, mtime, signProps } = { ...file, ...factsIn(file) };
  // Lists of attachments know only the size that the letter tells.
  return mtime ? { size, mtime, signProps } : { signProps };
};

const entriesOf = (files: DocumentList) => files.map((file) => [file.path, seenOf(file)] as const);

/** The file as the user knows it. */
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

/** Call before `files` are added to a list. Drops the records of files that no list holds any more. */
export function noteListed(state: DocumentsState, files: DocumentList): void {
  const listed = listedPaths(state);
  const known = Object.entries(withoutDraftProxy(state.seen)).filter(([path]) => listed.has(path));
  const added = files.filter(({ path }) => !listed.has(path));
  state.seen = Object.fromEntries([...known, ...entriesOf(added)]);
}

export function noteSeen(state: DocumentsState, { files }: { readonly files: DocumentList }): void {
  state.seen = { ...withoutDraftProxy(state.seen), ...Object.fromEntries(entriesOf(files)) };
}

/** After a check. A failed one has read no file and proves nothing. */
export const noteChecked = (state: DocumentsState, { files }: { readonly files: DocumentList }): void => {
  const { seen } = state;
  const same = files.filter(
    (file) => factsIn(file) && isSameDocument(asSeen(withoutDraftProxy(seen), file), file),
  );
  if (same.length > 0) noteSeen(state, { files: same });
};
