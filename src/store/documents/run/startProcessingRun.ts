import { SECTION } from '../../../constants/sections';
import { objectIsEmpty } from '../../../shared/objects';
import { timestampOf } from '../../../shared/text/timestampOf';
import { type Agreement, saveAgreements } from '../../requests/agreements';
import type { AppThunk } from '../../state';
import { tabKey } from '../../user/routes';
import { notifyFailure } from '../../user/notifyFailure';
import { userActions } from '../../user/userSlice';
import { selectCommand } from '../../webApi/commandTabs';
import { areFilesToCome } from '../addFiles';
import { documentsActions } from '../documentsSlice';
import { isSignatureWrong } from '../signatureVerdict';
import { findWarnings, selectQuestioned } from './findWarnings';
import { resultRoute, type RunSnapshot } from './run';
import { type DrawStamp, runFileProcessing } from './runFileProcessing';
import { stabilizeRunSnapshot } from './stabilizeRunSnapshot';
import { validateSignAndEncryptRun } from './validateSignAndEncryptRun';
import { type RunWarnings, warningQuestion } from './warnings';

/** Questions before a run starts. Each resolves to true if the user says yes. */
export interface RunQuestions {
  /** `changed` names documents that have changed since the user saw them in the list. */
  readonly hasReadDocuments: (changed: readonly string[]) => Promise<boolean>;
  readonly usesDespite: (warnings: RunWarnings, question: string) => Promise<boolean>;
}

interface Attempt {
  /** Route of the signing tab. */
  readonly route: string;
  readonly ask: RunQuestions;
  readonly drawStamp: DrawStamp;
  /** Called with the problem that the user has to correct first. */
  readonly refuse?: (problem: string) => void;
  readonly signal?: AbortSignal;
}

/**
 * Leaves out documents whose detached signature is listed, too, unless that signature is broken. The user's signature is added to
 * that signature file, so the document needs no second one.
 */
function withoutSignedDocuments({ files }: RunSnapshot): Pick<RunSnapshot, 'files' | 'signedDocuments'> {
  const signed = new Set(
    files.flatMap(({ signProps = [] }) =>
      signProps[0]?.isDetached && !signProps.some(isSignatureWrong) ? signProps[0].originalFile : [],
    ),
  );
  return {
    files: files.filter(({ path }) => !signed.has(path)),
    signedDocuments: files.flatMap(({ path }) => (signed.has(path) ? path : [])),
  };
}

/**
 * Starts the run of a tab, and replaces the tab by that of the results. If the run cannot start, shows why and keeps the tab. The
 * run uses the tab as it was when the user was asked, even if it changes before they answer.
 */
export const startProcessingRun =
  ({ route, ask, drawStamp, refuse, signal }: Attempt): AppThunk<Promise<void>> =>
  async (dispatch, getState) => {
    const key = tabKey(route);
    const isIncomplete = areFilesToCome(route);
    const isClosed = (): boolean => !getState().user.userTabs.some((tab) => tab.route === route);
    let order: RunSnapshot;
    try {
      const settled = await dispatch(stabilizeRunSnapshot(key));
      if (isClosed()) return;
      ({ order } = settled);
      const { providerInfo, systemInfo } = getState().user.aboutInfo;
      const problem = validateSignAndEncryptRun(order, {
        providerInfo,
        platform: systemInfo.platform,
        // Do not start if the folder for the results is missing, or else each document would fail as if it were missing itself.
        isFolderMissing: settled.isFolderMissing,
        areFilesToCome: isIncomplete || areFilesToCome(route),
      });
      if (problem) {
        const notice = { title: problem, text: '', service: SECTION.none, operation: 'Документы' };
        dispatch(notifyFailure(route, [{ ...notice, timestamp: timestampOf() }]));
        refuse?.(problem);
        return;
      }
      let { warnings } = settled;
      let agreement: Agreement | undefined;
      if (order.operations.sign) {
        const questioned = selectQuestioned(getState(), route);
        dispatch(documentsActions.noteSeen({ files: order.files }));
        if (!(await ask.hasReadDocuments(settled.changed))) return;
        const found = await dispatch(findWarnings(order, questioned));
        if (signal?.aborted) return;
        const isOrdered = selectCommand(getState(), 'signAndEncrypt', key) !== undefined;
        order = {
          ...order,
          ...(!isOrdered && withoutSignedDocuments(order)),
          checkedMCHD: found.checkedMCHD,
        };
        ({ warnings, agreement } = found);
      }
      if (!objectIsEmpty(warnings) && !(await ask.usesDespite(warnings, warningQuestion(order, warnings))))
        return;
      if (agreement) void saveAgreements([agreement]);
    } catch (error) {
      dispatch(notifyFailure(route, error));
      return;
    }
    if (isClosed()) return;
    void dispatch(runFileProcessing(order, drawStamp));
    dispatch(
      userActions.createNewTab({ route: resultRoute(key), label: 'Подпись и шифрование', takesOver: route }),
    );
  };
