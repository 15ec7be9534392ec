import { createSelector } from '@reduxjs/toolkit';
import { tabFolder } from '../../shared/tabFolder';
import type { DocumentFileEntry } from '../../types/documents';
import { DATA_PATHS } from '../dataPaths';
import type { RootState } from '../state';
import { routeFamily, tabKey } from '../user/routes';

type Listed = Pick<DocumentFileEntry, 'fromTmpDir' | 'dirname' | 'wasEncrypted' | 'signProps'>;
type Lists = Readonly<Record<string, readonly Listed[]>>;

/**
 * Path in a temp folder that must not be deleted while the file is listed: the file's own folder or, for a signature, its
 * decrypted document.
 */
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
 * Paths in temp folders that must stay after their tabs are closed, because their files are still listed, attached or being
 * saved.
 */
export const selectTempFolders = createSelector(
  [
    ({ documents }: Pick<RootState, 'documents'>) => documents.savingRoutes,
    ({ documents }: Pick<RootState, 'documents'>) => documents.uploadedForProcessFiles,
    ({ documents }: Pick<RootState, 'documents'>) => documents.processedFiles,
    ({ messages }: Pick<RootState, 'messages'>) => messages.attachedFiles,
    ({ messages }: Pick<RootState, 'messages'>) => messages.heldFiles,
  ],
  // A `Set` stays fast when thousands of files are extracted, each into a folder of its own.
  (savingRoutes, ...lists) => [...new Set([...savingRoutes.flatMap(folderOf), ...lists.flatMap(placesIn)])],
);
