import type { DocumentFileEntry } from '../../types/documents';
import type { OpenedFiles } from '../../types/messages';
import { listed } from './archive';
import { selectDefaultProfile } from '../signProfiles/signProfilesSlice';
import { readSignProfiles } from '../signProfiles/signProfileRequests';
import { operationsOfProfile, settingsOfProfile } from '../signProfiles/settingsOfProfile';
import type { AppThunk, RootState } from '../state';
import { openWhenReady } from '../user/openWhenReady';
import { selectCurrentRoute } from '../user/selectors';
import { documentsActions } from './documentsSlice';
import type { DocumentList } from './documentsState';
import { withoutNotes } from './run/failures';
import { type RunSnapshot, signRoute, verifyRoute } from './run/run';
import { revalidateFiles } from './revalidateFiles';
import { addFileToReverseTab } from './verify/extractContents';

/** The only ways into the tabs of the documents area. */

export interface TabOrder {
  /** What is ticked on the documents screen, when left out. */
  readonly files?: readonly DocumentFileEntry[];
  /** Shown again when the tab is closed. */
  readonly parentRoute?: string;
  /** What was shown when the user asked for it; what is shown now when left out. */
  readonly askedIn?: string;
}

type SetUp = Pick<RunSnapshot, 'settings' | 'operations' | 'imageArea'>;

const setUpOfDefaultProfile = ({ settings }: RootState): SetUp => {
  const profile = selectDefaultProfile({ settings });
  return profile
    ? {
        settings: settingsOfProfile(settings.defaultProfile, profile),
        operations: operationsOfProfile(profile),
        imageArea: profile.imageArea,
      }
    : { settings: {}, operations: {} };
};

/**
 * Opens a tab that signs, encrypts and archives, set up as the default profile has it, or as an earlier run was. Gives its
 * route.
 */
export const openSignTab =
  ({ files, parentRoute, askedIn, like }: TabOrder & { readonly like?: SetUp } = {}): AppThunk<string> =>
  (dispatch, getState) => {
    const route = signRoute(getState().documents.processFileTabIndex);
    const { settings, operations, imageArea } = like ?? setUpOfDefaultProfile(getState());
    dispatch(documentsActions.setSignAndEncryptIndex({ data: files?.map(withoutNotes) }));
    dispatch(documentsActions.saveProcessSettings({ fullRoute: route, settings }));
    dispatch(documentsActions.setProcessOperations({ index: route, data: operations }));
    dispatch(documentsActions.initPdfStampAreas({ fullRoute: route, imageArea }));
    const tab = { route, label: 'Подпись и шифрование', parentRoute };
    dispatch(openWhenReady(tab, askedIn ?? selectCurrentRoute(getState())));
    return route;
  };

/** Opens files of a list in another tab, as the list shows them. What is left out is told where the user then is. */
export const openFilesInTab =
  (
    route: string,
    chosen: DocumentList,
    open: (order: TabOrder) => AppThunk<string>,
  ): AppThunk<Promise<void>> =>
  async (dispatch, getState) => {
    const askedIn = selectCurrentRoute(getState());
    const files = await dispatch(revalidateFiles(route, chosen, 'не добавлен', { toldIn: 'global' }));
    if (files.length > 0) dispatch(open({ files, parentRoute: route, askedIn }));
  };

interface VerifyOrder extends TabOrder {
  /** What is encrypted or packed waits for a click. */
  readonly staysClosed?: boolean;
}

/** Opens a tab that verifies files and takes them apart. Gives its route. */
export const openVerifyTab =
  ({ files, parentRoute, askedIn, staysClosed }: VerifyOrder = {}): AppThunk<string> =>
  (dispatch, getState) => {
    const route = verifyRoute(getState().documents.reverseProcessTabIndex);
    dispatch(documentsActions.setReverseProcessTabIndex({ data: files?.map(withoutNotes) }));
    dispatch(
      documentsActions.setProcessOperations({
        index: route,
        data: { sign: false, encrypt: false, archiving: false, reverse: true },
      }),
    );
    const listed = getState().documents.uploadedForProcessFiles[route] ?? [];
    const tab = { route, label: 'Проверка и расшифрование', parentRoute };
    dispatch(openWhenReady(tab, askedIn ?? selectCurrentRoute(getState())));
    dispatch(addFileToReverseTab(route, listed, { staysClosed }));
    return route;
  };

/** Files that the system has handed over. */
export const openFromOutside =
  ({ uploadedProcessFiles, uploadedReverseProcessFiles }: OpenedFiles): AppThunk<Promise<void>> =>
  async (dispatch, getState) => {
    const parentRoute = '/documents';
    // While the program starts, the profiles may still be on their way. What keeps them from coming is told there.
    if (uploadedProcessFiles.length > 0 && !selectDefaultProfile(getState())) {
      await dispatch(readSignProfiles()).catch(() => {});
    }
    if (uploadedProcessFiles.length > 0) {
      dispatch(openSignTab({ files: listed(uploadedProcessFiles), parentRoute }));
    }
    if (uploadedReverseProcessFiles.length > 0) {
      dispatch(openVerifyTab({ files: listed(uploadedReverseProcessFiles), parentRoute, staysClosed: true }));
    }
  };
