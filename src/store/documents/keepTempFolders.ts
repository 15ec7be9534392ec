import { createSelector } from '@reduxjs/toolkit';
import { isUniqueValueInArray } from '../../shared/lists';
import type { DocumentFileEntry } from '../../types/documents';
import type { RootState } from '../state';

type Lists = Readonly<Record<string, readonly Pick<DocumentFileEntry, 'fromTmpDir' | 'dirname'>[]>>;

const foldersOf = (lists: Lists): readonly string[] =>
  Object.values(lists)
    .flat()
    .flatMap(({ fromTmpDir, dirname }) => (fromTmpDir && dirname ? dirname : []))
    .filter(isUniqueValueInArray);

/** Folders that go with their tab, but hold files that some tab still lists, or a letter that is being written. */
export const selectTempFolders = createSelector(
  [
    ({ documents }: Pick<RootState, 'documents'>) => documents.uploadedForProcessFiles,
    ({ documents }: Pick<RootState, 'documents'>) => documents.processedFiles,
    ({ messages }: Pick<RootState, 'messages'>) => messages.attachedFiles,
    ({ messages }: Pick<RootState, 'messages'>) => messages.heldFiles,
  ],
  (...lists) => lists.flatMap(foldersOf).filter(isUniqueValueInArray),
);
