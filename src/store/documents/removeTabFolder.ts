import { tabFolder } from '../../shared/tabFolder';
import type { ClosedTab } from '../deleteTabData';
import { requestMain } from '../requests/requestMain';
import type { AppThunk } from '../state';

/**
 * Deletes the temp folder of a closed tab, as soon as no other tab or letter uses its files. Also stops a run that still uses the
 * folder.
 */
export const removeTabFolder = (tab: ClosedTab): AppThunk | undefined => {
  const folder = tabFolder(tab);
  if (!folder) return undefined;
  return () =>
    void requestMain('removeTempSubfolder', folder).catch((error: unknown) => console.error(error));
};
