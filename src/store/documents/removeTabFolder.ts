import type { ClosedTab } from '../deleteTabData';
import { requestMain } from '../requests/requestMain';
import type { AppThunk } from '../state';

const NUMBERED = ['processFileTab', 'processResult', 'reverseProcessTab', 'reverseProcessResult'];

/** Some tabs keep files in a folder of their own below the temp folder, named after the tab. */
export const removeTabFolder = ({ route, index }: ClosedTab): AppThunk | undefined => {
  const folder = route === 'documents' ? route : NUMBERED.includes(route) && route + index;
  if (!folder) return undefined;
  return () =>
    void requestMain('removeTempSubfolder', folder).catch((error: unknown) => console.error(error));
};
