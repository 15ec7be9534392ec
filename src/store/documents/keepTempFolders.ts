import { createSelector } from '@reduxjs/toolkit';
import { tabFolder } from '../../shared/tabFolder';
import type { DocumentFileEntry } from '../../types/documents';
import { DATA_PATHS } from '../dataPaths';
import type { RootState } from '../state';
import { routeFamily, tabKey } from '../user/routes';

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

const folderOf = (route: string): string | [] => {
  const name = tabFolder({ route: routeFamily(route), index: tabKey(route) });
  return name === undefined ? [] : `${DATA_PATHS.TEMP_DIR}/${name}`;
};

/**
 * Folders that go with their tab, but hold files that some tab still lists, or a letter that is being written, or that are still being saved
 * elsewhere.
 */
export const selectTempFolders = createSelector(
  [
    ({ documents }: Pick<RootState, 'documents'>) => documents.savingRoutes,
    ({ documents }: Pick<RootState, 'documents'>) => documents.uploadedForProcessFiles,
    ({ documents }: Pick<RootState, 'documents'>) => documents.processedFiles,
    ({ messages }: Pick<RootState, 'messages'>) => messages.attachedFiles,
    ({ messages }: Pick<RootState, 'messages'>) => messages.heldFiles,
  ],
  // What is taken out of thousands of files lies in as many folders.
  (savingRoutes, ...lists) => [...new Set([...savingRoutes.flatMap(folderOf), ...lists.flatMap(placesIn)])],
);
