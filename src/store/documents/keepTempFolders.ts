import { createSelector } from '@reduxjs/toolkit';
import { isUniqueValueInArray } from '../../shared/lists';
import type { DocumentFileEntry } from '../../types/documents';
import type { RootState } from '../state';

const foldersOf = (lists: Readonly<Record<string, readonly DocumentFileEntry[]>>): readonly string[] =>
  Object.values(lists)
    .flat()
    .flatMap(({ fromTmpDir, dirname }) => (fromTmpDir && dirname ? dirname : []))
    .filter(isUniqueValueInArray);

/** Folders that go with their tab, but hold files that some tab still lists. */
export const selectTempFolders = createSelector(
  [
    ({ documents }: Pick<RootState, 'documents'>) => documents.uploadedForProcessFiles,
    ({ documents }: Pick<RootState, 'documents'>) => documents.processedFiles,
  ],
  (uploaded, processed) => [foldersOf(uploaded), foldersOf(processed)].flat().filter(isUniqueValueInArray),
);
