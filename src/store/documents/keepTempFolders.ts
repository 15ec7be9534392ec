import { createSelector } from '@reduxjs/toolkit';
import type { DocumentFileEntry } from '../../types/documents';
import type { RootState } from '../state';

type Listed = Pick<DocumentFileEntry, 'fromTmpDir' | 'dirname' | 'wasEncrypted' | 'signProps'>;
type Lists = Readonly<Record<string, readonly Listed[]>>;

/** Where a listed file needs its tab's folder. A signature may lie elsewhere than the document that was decrypted for it. */
const placeOf = ({ fromTmpDir, dirname, wasEncrypted, signProps }: Listed): string | undefined => {
  if (fromTmpDir) return dirname;
  return wasEncrypted ? signProps?.[0]?.originalFile : undefined;
};

const placesIn = (lists: Lists): readonly string[] =>
  Object.values(lists)
    .flat()
    .flatMap((file) => placeOf(file) || []);

/** Folders that go with their tab, but hold files that some tab still lists, or a letter that is being written. */
export const selectTempFolders = createSelector(
  [
    ({ documents }: Pick<RootState, 'documents'>) => documents.uploadedForProcessFiles,
    ({ documents }: Pick<RootState, 'documents'>) => documents.processedFiles,
    ({ messages }: Pick<RootState, 'messages'>) => messages.attachedFiles,
    ({ messages }: Pick<RootState, 'messages'>) => messages.heldFiles,
  ],
  // What is taken out of thousands of files lies in as many folders.
  (...lists) => [...new Set(lists.flatMap(placesIn))],
);
