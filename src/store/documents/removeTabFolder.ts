import { tabFolder } from '../../shared/tabFolder';
import type { ClosedTab } from '../deleteTabData';
import { requestMain } from '../requests/requestMain';
import type { AppThunk } from '../state';

/** Removes the files that a closed tab kept for itself. */
export const removeTabFolder = (tab: ClosedTab): AppThunk | undefined => {
  const folder = tabFolder(tab);
  if (!folder) return undefined;
  return () =>
    void requestMain('removeTempSubfolder', folder).catch((error: unknown) => console.error(error));
};
