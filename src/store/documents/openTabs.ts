import type { DocumentFileEntry } from '../../types/documents';
import type { OpenedFiles } from '../../types/messages';
import { withPathAsId } from './archive';
import { selectDefaultProfile } from '../signProfiles/signProfilesSlice';
import { readSignProfiles } from '../signProfiles/signProfileRequests';
import { operationsOfProfile, settingsOfProfile } from '../signProfiles/settingsOfProfile';
import type { AppThunk, RootState } from '../state';
import { openWhenReady } from '../user/openWhenReady';
import { selectCurrentRoute } from '../user/selectors';
import { documentsActions } from './documentsSlice';
import type { DocumentList } from './documentsState';
import { withoutResultFields } from './run/failures';
import { type RunSnapshot, signRoute, verifyRoute } from './run/run';
import { revalidateFiles } from './revalidateFiles';
import { addFileToReverseTab } from './verify/extractContents';

export interface FileTabOptions {
  /** By default the rows ticked on the documents screen. */
  readonly files?: readonly DocumentFileEntry[];
  /** Tab to return to when this one is closed. */
  readonly parentRoute?: string;
  /**
   * Route that was open when the user asked for the tab; by default the current one. If the user has left it since, the tab opens
   * in the background.
   */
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

/** Opens a tab that signs, encrypts and archives, with the settings of `like` or of the default profile. Returns its route. */
export const openSignTab =
  ({
    files,
    parentRoute,
    askedIn,
    like,
  }: FileTabOptions & { readonly like?: SetUp } = {}): AppThunk<string> =>
  (dispatch, getState) => {
    const route = signRoute(getState().documents.processFileTabIndex);
    const { settings, operations, imageArea } = like ?? setUpOfDefaultProfile(getState());
    dispatch(documentsActions.setSignAndEncryptIndex({ data: files?.map(withoutResultFields) }));
    dispatch(documentsActions.saveProcessSettings({ fullRoute: route, settings }));
    dispatch(documentsActions.setProcessOperations({ index: route, data: operations }));
    dispatch(documentsActions.initPdfStampAreas({ fullRoute: route, imageArea }));
    const tab = { route, label: 'Подпись и шифрование', parentRoute };
    dispatch(openWhenReady(tab, askedIn ?? selectCurrentRoute(getState())));
    return route;
  };

/** Opens listed files in another tab. Files that were replaced since the user saw them are left out and reported in a notice. */
export const openFilesInTab =
  (
    route: string,
    chosen: DocumentList,
    open: (order: FileTabOptions) => AppThunk<string>,
  ): AppThunk<Promise<void>> =>
  async (dispatch, getState) => {
    const askedIn = selectCurrentRoute(getState());
    const files = await dispatch(revalidateFiles(route, chosen, 'не добавлен', { toldIn: 'global' }));
    if (files.length > 0) dispatch(open({ files, parentRoute: route, askedIn }));
  };

interface VerifyOrder extends FileTabOptions {
  /** Encrypted files and archives are opened only when the user clicks them. */
  readonly staysClosed?: boolean;
}

/** Opens a tab that verifies, decrypts and unpacks files. Returns its route. */
export const openVerifyTab =
  ({ files, parentRoute, askedIn, staysClosed }: VerifyOrder = {}): AppThunk<string> =>
  (dispatch, getState) => {
    const route = verifyRoute(getState().documents.reverseProcessTabIndex);
    dispatch(documentsActions.setReverseProcessTabIndex({ data: files?.map(withoutResultFields) }));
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

/** Opens files that the operating system has passed to the program. */
export const openFilesFromSystem =
  ({ uploadedProcessFiles, uploadedReverseProcessFiles }: OpenedFiles): AppThunk<Promise<void>> =>
  async (dispatch, getState) => {
    const parentRoute = '/documents';
    // During startup the profiles may not be loaded yet. Errors are ignored, because the startup code shows them.
    if (uploadedProcessFiles.length > 0 && !selectDefaultProfile(getState())) {
      await dispatch(readSignProfiles()).catch(() => {});
    }
    if (uploadedProcessFiles.length > 0) {
      dispatch(openSignTab({ files: withPathAsId(uploadedProcessFiles), parentRoute }));
    }
    if (uploadedReverseProcessFiles.length > 0) {
      dispatch(
        openVerifyTab({ files: withPathAsId(uploadedReverseProcessFiles), parentRoute, staysClosed: true }),
      );
    }
  };
