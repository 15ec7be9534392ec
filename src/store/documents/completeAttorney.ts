import { requestMain } from '../requests/requestMain';
import type { AppThunk } from '../state';
import { documentsActions } from './documentsSlice';
import { checkAttorneySign, isAwaited, parseAttorney } from './powerOfAttorney';

/**
 * Loads the power of attorney of a tab that was opened with a profile, because profiles store only its path. Also checks its
 * signatures. Errors are ignored here, because the run reports them.
 */
export const completeAttorney =
  (fullRoute: string): AppThunk<Promise<void>> =>
  async (dispatch, getState) => {
    const { MCHD, MCHDSigns = [] } = getState().documents.processProps[fullRoute] ?? {};
    if (!MCHD || MCHD.xmlObject) return;
    const { path } = MCHD.fileInfo;
    const [read, signs] = await Promise.all([
      requestMain('getMCHDFileProps', { pathToMCHD: path }).catch(() => undefined),
      Promise.all(MCHDSigns.map((sign) => checkAttorneySign(path, sign))),
    ]);
    // The user may have chosen another power of attorney while this one was read.
    if (getState().documents.processProps[fullRoute]?.MCHD !== MCHD) return;
    const [attorney] = read?.data ?? [];
    dispatch(documentsActions.setMCHDSigns({ fullRoute, data: signs }));
    if (attorney) dispatch(documentsActions.setMCHDFile({ fullRoute, data: parseAttorney(attorney) }));
    if (!signs.some(isAwaited)) return;
    const settled = await Promise.all(
      signs.map((sign) => (isAwaited(sign) ? checkAttorneySign(path, sign, true) : sign)),
    );
    if (getState().documents.processProps[fullRoute]?.MCHDSigns === signs) {
      dispatch(documentsActions.setMCHDSigns({ fullRoute, data: settled }));
    }
  };
