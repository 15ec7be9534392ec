import dayjs from 'dayjs';
import { findXMLObjectKeyValue } from '../../shared/trees';
import type { DocumentFileEntry, PowerOfAttorney } from '../../types/documents';
import type { ErrorMsg } from '../../types/errors';
import type { MCHDFileProps } from '../../types/powersOfAttorney';
import type { SignatureFileInfo } from '../../types/signatures';
import { requestMain } from '../requests/requestMain';
import { signProfilesActions } from '../signProfiles/signProfilesSlice';
import type { AppThunk, RootState } from '../state';
import { routeFamily, tabKey } from '../user/routes';
import { notifyFailure } from '../user/notifyFailure';
import { withFailureNotice } from '../user/withFailureNotice';
import { documentsActions } from './documentsSlice';
import { isVerdictAwaited, signatureVerdict } from './signatureVerdict';
import type { DocumentList } from './documentsState';

/**
 * A power of attorney (MCHD) and its signatures are saved together with the signed documents. It belongs to a tab, or to the
 * signature profile that a tab edits. Changes stay a draft until the user accepts them.
 */

const NO_FILES: DocumentList = [];

/** Key of the signature profile that the tab edits; undefined for other tabs. */
const profileOf = (route: string): string | undefined =>
  routeFamily(route) === 'signProfileSettings' ? tabKey(route) : undefined;

export function selectAttorneyDraft(
  { documents, settings }: RootState,
  route: string,
): PowerOfAttorney | undefined {
  const profile = profileOf(route);
  return (profile ? settings.signProfileMCHDDraft[profile] : documents.MCHDDraft[route]) ?? undefined;
}

export function selectAttorneySignsDraft({ documents, settings }: RootState, route: string): DocumentList {
  const profile = profileOf(route);
  return (
    (profile ? settings.signProfileMCHDSignsDraft[profile] : documents.MCHDSignsDraft[route]) ?? NO_FILES
  );
}

const draftAttorney = (route: string, data?: PowerOfAttorney) => {
  const index = profileOf(route);
  return index
    ? signProfilesActions.setSignProfileMCHDDraft({ index, data })
    : documentsActions.setMCHDDraft({ fullRoute: route, data });
};

const draftSigns = (route: string, data?: DocumentList) => {
  const index = profileOf(route);
  return index
    ? signProfilesActions.setSignProfileMCHDSignsDraft({ index, data })
    : documentsActions.setMCHDSignsDraft({ fullRoute: route, data });
};

/** Starts a draft with the power of attorney that was accepted before. */
export const beginAttorneyDraft =
  (route: string): AppThunk =>
  (dispatch, getState) => {
    const accepted = acceptedAttorney(getState(), route);
    dispatch(draftAttorney(route, accepted?.MCHD));
    dispatch(draftSigns(route, accepted?.MCHDSigns));
  };

function acceptedAttorney({ documents, settings }: RootState, route: string) {
  const profile = profileOf(route);
  if (!profile) return documents.processProps[route];
  const { MCHD, MCHDSigns } = settings.settingsProfileDraft[profile] ?? {};
  return { MCHD: MCHD && { fileInfo: MCHD }, MCHDSigns };
}

/** Whether the draft differs from the accepted power of attorney. */
export function selectIsAttorneyChanged(state: RootState, route: string): boolean {
  const accepted = acceptedAttorney(state, route);
  const pathsOf = (attorney: PowerOfAttorney | undefined, signs: DocumentList = []): string =>
    JSON.stringify([attorney?.fileInfo.path, signs.map(({ path }) => path)]);
  return (
    pathsOf(accepted?.MCHD, accepted?.MCHDSigns) !==
    pathsOf(selectAttorneyDraft(state, route), selectAttorneySignsDraft(state, route))
  );
}

export const dropAttorneyDraft =
  (route: string): AppThunk =>
  (dispatch) => {
    const index = profileOf(route);
    dispatch(
      index
        ? signProfilesActions.deleteSignProfileMCHDDraft({ index })
        : documentsActions.deleteMCHDDraft({ fullRoute: route }),
    );
    dispatch(
      index
        ? signProfilesActions.deleteSignProfileMCHDSignsDraft({ index })
        : documentsActions.deleteMCHDSignsDraft({ fullRoute: route }),
    );
  };

export const removeAttorney =
  (route: string): AppThunk =>
  (dispatch) => {
    dispatch(draftAttorney(route));
    dispatch(draftSigns(route));
  };

export const removeAttorneySign =
  (route: string, path: string): AppThunk =>
  (dispatch, getState) => {
    dispatch(
      draftSigns(
        route,
        selectAttorneySignsDraft(getState(), route).filter((sign) => sign.path !== path),
      ),
    );
  };

export const parseAttorney = ({ fileInfo, xmlObject, xsdObject }: MCHDFileProps): PowerOfAttorney => ({
  fileInfo: { ...fileInfo, id: fileInfo.path },
  xmlObject: JSON.parse(xmlObject) as object,
  xsdObject: xsdObject === undefined ? undefined : (JSON.parse(xsdObject) as object),
});

/** A power of attorney is valid until the end of its last day. */
export function hasAttorneyExpired({ xmlObject = {} }: PowerOfAttorney, now = new Date()): boolean {
  // The name of the field depends on the format of the document.
  const end =
    findXMLObjectKeyValue('ДатаКонДовер', xmlObject) ?? findXMLObjectKeyValue('СрокДейст', xmlObject);
  // Cut off a time zone, as in "2026-01-31+03:00".
  const lastDay = end?.trim().slice(0, 'YYYY-MM-DD'.length);
  return lastDay !== undefined && dayjs(lastDay).endOf('day').isBefore(now);
}

/** Reads a power of attorney into the draft. Without `path`, the user chooses a file. Returns warnings about it. */
export const readAttorney =
  (route: string, path?: string): AppThunk<Promise<readonly string[]>> =>
  async (dispatch, getState) => {
    const { data = [], errorMsgs = [] } = await requestMain('getMCHDFileProps', {
      filterParams: { name: 'Файлы МЧД', extensions: ['xml'] },
      pathToMCHD: path,
    }).catch((errors: ErrorMsg[]) => ({ errorMsgs: errors, data: [] }));
    dispatch(notifyFailure(route, errorMsgs));
    const [attorney] = data.map(parseAttorney);
    // The user may have chosen another file while this one was read.
    if (path && selectAttorneyDraft(getState(), route)?.fileInfo.path !== path) return [];
    if (attorney) dispatch(draftAttorney(route, attorney));
    const warnings = attorney && hasAttorneyExpired(attorney) ? ['Срок действия доверенности истёк.'] : [];
    return [...warnings, ...errorMsgs.flatMap(({ title }) => title ?? [])];
  };

/** Whether `filepath` is still the chosen power of attorney. If not, results for it must be dropped. */
const isChosen = (state: RootState, route: string, filepath: string): boolean =>
  selectAttorneyDraft(state, route)?.fileInfo.path === filepath;

const asEntry = (file: SignatureFileInfo): DocumentFileEntry => ({ ...file, id: file.path });

/** Lets the user choose signature files, and adds those that belong to the power of attorney. */
export const addAttorneySigns =
  (route: string): AppThunk<Promise<void>> =>
  async (dispatch, getState) => {
    const filepath = selectAttorneyDraft(getState(), route)?.fileInfo.path;
    if (!filepath) return;
    await dispatch(
      withFailureNotice(route, async () => {
        const { data = [], errorMsgs } = await requestMain('getDetachedSignPropsForFile', { filepath });
        if (!isChosen(getState(), route, filepath)) return;
        dispatch(notifyFailure(route, errorMsgs));
        const signs = selectAttorneySignsDraft(getState(), route);
        const known = new Set(signs.map(({ id }) => id));
        const added = data.map(asEntry).filter(({ id }) => !known.has(id));
        if (added.length > 0) dispatch(draftSigns(route, [...signs, ...added]));
        for (const sign of added) void dispatch(settleSign(route, filepath, sign));
      }),
    );
  };

/** Checks a signature of the power of attorney, and returns it with the new verdict. */
export async function checkAttorneySign(
  filepath: string,
  sign: DocumentFileEntry,
  isPatient = false,
): Promise<DocumentFileEntry> {
  const { data, errorMsgs } = await requestMain('getDetachedSignPropsForFile', {
    filepath,
    signPaths: [sign.path],
    ...(isPatient && { isPatient }),
  }).catch((errors: ErrorMsg[]) => ({ data: [], errorMsgs: errors }));
  return {
    ...sign,
    signProps: data?.[0]?.signProps ?? [{ verifyError: true, reason: errorMsgs?.[0]?.title }],
  };
}

/** Like `checkAttorneySign`, but waits for the final verdict. */
export async function settleAttorneySign(
  filepath: string,
  sign: DocumentFileEntry,
): Promise<DocumentFileEntry> {
  const checked = await checkAttorneySign(filepath, sign);
  return isAwaited(checked) ? checkAttorneySign(filepath, checked, true) : checked;
}

export const isAwaited = ({ signProps }: DocumentFileEntry): boolean =>
  signProps?.some(isVerdictAwaited) ?? false;

/** Returns the error to show if a signature of the power of attorney is not valid. */
export function faultOfSigns(signs: DocumentList): string | undefined {
  const verdicts = signs.map(({ signProps }) => signatureVerdict(signProps));
  if (verdicts.includes('broken')) return 'Одна или несколько подписей доверенности недействительные.';
  const isDoubtful = verdicts.some((verdict) => verdict !== 'valid');
  return isDoubtful ? 'Не удалось проверить одну или несколько подписей доверенности.' : undefined;
}

/** Stores the verdict on a signature in the draft. If it is not final, waits for the final one. */
const settleSign =
  (route: string, filepath: string, checked: DocumentFileEntry): AppThunk<Promise<void>> =>
  async (dispatch, getState) => {
    const { id, signProps } = checked;
    const shown = selectAttorneySignsDraft(getState(), route);
    // The user may have removed the signature or closed the panel while it was checked.
    if (!shown.some((sign) => sign.id === id) || !isChosen(getState(), route, filepath)) return;
    dispatch(
      draftSigns(
        route,
        shown.map((sign) => (sign.id === id ? { ...sign, signProps } : sign)),
      ),
    );
    if (!isAwaited(checked)) return;
    await dispatch(settleSign(route, filepath, await checkAttorneySign(filepath, checked, true)));
  };

/** Checks the signatures in the draft again, because their verdicts may be out of date. */
export const checkAttorneySigns =
  (route: string): AppThunk<Promise<void>> =>
  async (dispatch, getState) => {
    const filepath = selectAttorneyDraft(getState(), route)?.fileInfo.path;
    const signs = selectAttorneySignsDraft(getState(), route);
    if (!filepath || signs.length === 0) return;
    dispatch(
      draftSigns(
        route,
        signs.map((sign) => ({ ...sign, signProps: undefined })),
      ),
    );
    const check = async (sign: DocumentFileEntry): Promise<void> =>
      dispatch(settleSign(route, filepath, await checkAttorneySign(filepath, sign)));
    await Promise.all(signs.map(check));
  };

/** Reads the chosen file again, because it may have changed. Returns warnings about it. */
export const readAttorneyAgain =
  (route: string): AppThunk<Promise<readonly string[]>> =>
  async (dispatch, getState) => {
    const path = selectAttorneyDraft(getState(), route)?.fileInfo.path;
    return path ? dispatch(readAttorney(route, path)) : [];
  };

/** Replaces the accepted power of attorney by the draft. */
export const acceptAttorney =
  (route: string): AppThunk =>
  (dispatch, getState) => {
    const attorney = selectAttorneyDraft(getState(), route);
    const signs = selectAttorneySignsDraft(getState(), route);
    const index = profileOf(route);
    if (index) {
      dispatch(signProfilesActions.saveMCHDToSettingsDraft({ index, data: attorney?.fileInfo }));
      dispatch(signProfilesActions.saveMCHDSignsToSettingsDraft({ index, data: signs }));
    } else {
      const { setSelectedSignAndEncyptDocuments, setMCHDFile, setMCHDSigns } = documentsActions;
      dispatch(setSelectedSignAndEncyptDocuments({ fullRoute: route, MCHD: true }));
      dispatch(setMCHDFile({ fullRoute: route, data: attorney }));
      dispatch(setMCHDSigns({ fullRoute: route, data: signs }));
    }
  };
