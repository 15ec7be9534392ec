import { requestMain } from '../requests/requestMain';
import type { AppThunk } from '../state';
import { documentsActions } from './documentsSlice';
import { checkAttorneySign, isAwaited, parseAttorney } from './powerOfAttorney';

/**
 * A tab that was opened with a profile knows only the path of its power of attorney: this reads what it says, and checks
 * the signatures under it. What goes wrong is left to the journal, and comes up again before the tab's run.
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
    // The user may have chosen another one meanwhile.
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
