import { requestMain } from '../requests/requestMain';
import type { AppThunk } from '../state';
import { telling } from '../user/telling';
import type { DocumentList } from './documentsState';

/** Copies files into a folder that the user chooses. */
export const saveToFolder = (route: string, files: DocumentList): AppThunk<Promise<void>> =>
  telling(route, () => requestMain('saveUploadFile', { UploadedFile: files.map(({ path }) => ({ path })) }));
