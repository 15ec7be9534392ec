/*
 * Stores the draft of a profile tab together with its stamp area, then puts the result among the
 * saved profiles in the state. The folder for results is checked first, and failures of the check
 * or the save end in one notice and the result false.
 */
import { SECTION } from '../../constants/sections';
import { timestampOf } from '../../shared/text/timestampOf';
import type { StampAreaSettings } from '../../types/pdfStamp';
import { imageAreaOf } from '../documents/stamp/imageAreaOf';
import { invokeBackend } from '../requests/invokeBackend';
import type { AppThunk } from '../state';
import { tabKey } from '../user/routes';
import { notifyFailure } from '../user/notifyFailure';
import type { Notice } from '../user/userState';
import { tabSignal } from '../user/tabSignals';
import { saveSignProfileToDb } from './signProfileRequests';
import { signProfilesActions } from './signProfilesSlice';

const service = SECTION.documents;

/** Removes the images of the printed stamp, because they are drawn again for each signature. */
const withoutPictures = (stamp: StampAreaSettings): StampAreaSettings => ({
  ...stamp,
  pdfMarkedArea: stamp.pdfMarkedArea && { ...stamp.pdfMarkedArea, pdfToImg: null, stampImage: undefined },
});

/** Saves the profile of a tab. Returns false if that fails, or if the tab was closed while the folder for results was checked. */
export const saveEditedProfile =
  (route: string): AppThunk<Promise<boolean>> =>
  async (dispatch, getState) => {
    const { documents, settings } = getState();
    const key = tabKey(route);
    const draft = settings.settingsProfileDraft[key];
    if (!draft) return false;
    // Taken before the first wait, so that closing the tab during the folder check shows up in it.
    const visit = tabSignal(route);
    const stamp = imageAreaOf(documents, route);
    const profile = { ...draft, imageArea: stamp && withoutPictures(stamp) };
    try {
      // The backend is asked only if the profile saves to a chosen folder. A missing path is sent
      // as empty text.
      if (draft.isPathToSave && !(await invokeBackend('getFolderStatus', draft.selectedPath ?? ''))) {
        const missing: Notice = {
          title: 'Папка не найдена',
          text: 'Не найдена папка для сохранения результатов',
          operation: 'Проверка на наличие папки',
          timestamp: timestampOf(),
        };
        // Thrown as a list, like the rejections of the backend, so that the handler below treats
        // both alike.
        throw [missing];
      }
      if (visit.aborted) return false;
      const id = await saveSignProfileToDb(Number(key), profile);
      // Read again after the waits, because the state from the start may lack profiles that were
      // changed meanwhile.
      const stored = getState().settings.settingsProfile;
      dispatch(signProfilesActions.saveAllProfiles({ ...stored, [id]: { ...profile, id } }));
      return true;
    } catch (error) {
      // Records in a list get the documents section, replacing any other; a different kind of
      // error is passed on unchanged.
      const errorMsgs = Array.isArray(error)
        ? (error as Notice[]).map((one) => ({ ...one, service }))
        : error;
      dispatch(notifyFailure('global', errorMsgs));
      return false;
    }
  };
