import type { DocumentFileEntry } from '../../types/documents';
import { selectDefaultProfile } from '../signProfiles/signProfilesSlice';
import { operationsOfProfile, settingsOfProfile } from '../signProfiles/settingsOfProfile';
import type { AppThunk } from '../state';
import { userActions } from '../user/userSlice';
import { documentsActions } from './documentsSlice';
import { signRoute, verifyRoute } from './run/run';

/** The only ways into the tabs of the documents area. */

export interface TabOrder {
  /** What is ticked on the documents screen, when left out. */
  readonly files?: readonly DocumentFileEntry[];
  /** Shown again when the tab is closed. */
  readonly parentRoute?: string;
}

/** Opens a tab that signs, encrypts and archives, set up as the default profile has it. Gives its route. */
export const openSignTab =
  ({ files, parentRoute }: TabOrder = {}): AppThunk<string> =>
  (dispatch, getState) => {
    const route = signRoute(getState().documents.processFileTabIndex);
    const profile = selectDefaultProfile(getState());
    dispatch(documentsActions.setSignAndEncryptIndex({ data: files }));
    if (profile) {
      const settings = settingsOfProfile(getState().settings.defaultProfile, profile);
      dispatch(documentsActions.saveProcessSettings({ fullRoute: route, settings }));
      dispatch(documentsActions.setProcessOperations({ index: route, data: operationsOfProfile(profile) }));
    }
    dispatch(documentsActions.initPdfStampAreas({ fullRoute: route, imageArea: profile?.imageArea }));
    dispatch(userActions.createNewTab({ route, label: 'Подпись и шифрование', parentRoute }));
    return route;
  };

/** Opens a tab that verifies files and takes them apart. Gives its route. */
export const openVerifyTab =
  ({ files, parentRoute }: TabOrder = {}): AppThunk<string> =>
  (dispatch, getState) => {
    const route = verifyRoute(getState().documents.reverseProcessTabIndex);
    dispatch(documentsActions.setReverseProcessTabIndex({ data: files }));
    dispatch(
      documentsActions.setProcessOperations({
        index: route,
        data: { sign: false, encrypt: false, archiving: false, reverse: true },
      }),
    );
    const listed = getState().documents.uploadedForProcessFiles[route] ?? [];
    dispatch(documentsActions.changeReverseDocs({ fullRoute: route, files: listed }));
    dispatch(userActions.createNewTab({ route, label: 'Проверка и расшифрование', parentRoute }));
    return route;
  };
