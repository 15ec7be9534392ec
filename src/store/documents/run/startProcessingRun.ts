import { objectIsEmpty } from '../../../shared/objects';
import { timestampOf } from '../../../shared/timestampOf';
import { invokeBackend } from '../../requests/invokeBackend';
import type { AppThunk } from '../../state';
import { tabKey } from '../../user/routes';
import { tellFailure } from '../../user/tellFailure';
import { userActions } from '../../user/userSlice';
import { areFilesToCome } from '../addFiles';
import { findWarnings, selectTakenDespite } from './findWarnings';
import { makeOrder } from './makeOrder';
import { resultRoute } from './run';
import { type DrawStamp, runFileProcessing } from './runFileProcessing';
import { validateSignAndEncryptRun } from './validateSignAndEncryptRun';
import { type RunWarnings, warningQuestion } from './warnings';

/** What is asked before documents are signed; each is answered with a yes or no. */
export interface RunQuestions {
  readonly hasReadDocuments: () => Promise<boolean>;
  readonly usesDespite: (warnings: RunWarnings, question: string) => Promise<boolean>;
}

interface Attempt {
  /** Of the sign tab. */
  readonly route: string;
  readonly ask: RunQuestions;
  readonly drawStamp: DrawStamp;
  /** Gives the attempt up. */
  readonly signal?: AbortSignal;
}

/**
 * Begins the run of a tab, and puts its results into the tab's place. What keeps it from beginning is told, and the tab
 * stays. The run is made of what the tab holds now, whatever happens while the user answers.
 */
export const startProcessingRun =
  ({ route, ask, drawStamp, signal }: Attempt): AppThunk<Promise<void>> =>
  async (dispatch, getState) => {
    const key = tabKey(route);
    const order = makeOrder(getState(), key);
    const isIncomplete = areFilesToCome(route);
    const questioned = {
      isAttorneyChosen: getState().documents.selectedSignDocumentsInSignMaster[route]?.MCHD,
      certificates: selectTakenDespite(getState(), route),
    };
    const isClosed = (): boolean => !getState().user.userTabs.some((tab) => tab.route === route);
    try {
      // Each document would fail as if it were missing itself.
      const folder = order.settings.pathToSaveFile;
      const isFolderMissing = Boolean(folder) && !(await invokeBackend('getFolderStatus', folder!));
      const { providerInfo, systemInfo } = getState().user.aboutInfo;
      const problem = validateSignAndEncryptRun(order, {
        providerInfo,
        platform: systemInfo.platform,
        isFolderMissing,
        areFilesToCome: isIncomplete,
      });
      if (problem) {
        const notice = { title: problem, text: '', service: '', operation: 'Документы' };
        dispatch(tellFailure(route, [{ ...notice, timestamp: timestampOf() }]));
        return;
      }
      if (order.operations.sign) {
        if (!(await ask.hasReadDocuments())) return;
        const warnings = await dispatch(findWarnings(order, questioned));
        if (signal?.aborted) return;
        if (!objectIsEmpty(warnings) && !(await ask.usesDespite(warnings, warningQuestion(order, warnings))))
          return;
      }
    } catch (error) {
      dispatch(tellFailure(route, error));
      return;
    }
    if (isClosed()) return;
    void dispatch(runFileProcessing(order, drawStamp));
    dispatch(
      userActions.createNewTab({ route: resultRoute(key), label: 'Подпись и шифрование', takesOver: route }),
    );
  };
