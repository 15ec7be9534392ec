import type { FileToCopy } from '../../types/fileRequests';
import { requestMain } from '../requests/requestMain';
import type { AppThunk } from '../state';
import { withFailureNotice } from '../user/withFailureNotice';
import { copyToArchive } from './archive';
import type { DocumentList } from './documentsState';
import { trackSaving } from './trackSaving';
import { documentsOf, revalidateFiles } from './revalidateFiles';

/** Saves listed files, and the documents of detached signatures, in the Archive or in a folder that the user chooses. */
export const saveListedFiles = (
  route: string,
  files: DocumentList,
  to: 'archive' | 'folder',
): AppThunk<Promise<void>> =>
  withFailureNotice(route, (dispatch) => {
    const save = async (): Promise<void> => {
      const found = await dispatch(revalidateFiles(route, files, 'не сохранён'));
      const wanted = [...withCheckedFacts(found), ...(await documentsOf(found))];
      if (wanted.length === 0) return;
      if (to === 'archive') await dispatch(copyToArchive(wanted, route));
      else await requestMain('saveUploadFile', { UploadedFile: wanted });
    };
    return dispatch(trackSaving(route, save));
  });

/** Adds size and times from the last check, so that a file replaced while the user chooses a folder is not copied. */
function withCheckedFacts(files: DocumentList): readonly FileToCopy[] {
  const checked = files.flatMap(({ signProps }) => signProps?.[0]?.checkedFiles ?? []);
  const facts = new Map(checked.map((noted) => [noted.path, noted]));
  return files.map(({ path }) => ({ ...facts.get(path), path }));
}
