import { SECTION } from '../../../constants/sections';
import { isSignatureExtension } from '../../../shared/files/extensions';
import { timestampOf } from '../../../shared/text/timestampOf';
import type { ProcessFileResult } from '../../../types/batches';
import type { ErrorMsg, ServiceResult } from '../../../types/errors';
import type { StampAreaSettings, StampPicture } from '../../../types/pdfStamp';
import type { PkiItem } from '../../../types/pkiItem';
import type { ResultFileInfo } from '../../../types/processing';
import { Batcher } from '../../Batcher';
import { listenToMessage } from '../../requests/listenToMessage';
import { invokeBackend } from '../../requests/invokeBackend';
import type { AppThunk } from '../../state';
import { selectIsOpen } from '../../user/selectors';
import { notifyFailure } from '../../user/notifyFailure';
import { selectCommand } from '../../webApi/commandTabs';
import { answerWithRun } from '../../webApi/documentCommands';
import { reloadLocalDocuments } from '../archive';
import { checkSignatures } from '../checkSignatures';
import { documentsActions } from '../documentsSlice';
import { printedStamp } from '../stamp/printedStamp';
import { isUnanswered, isVerdictAwaited } from '../signatureVerdict';
import { makeRequests } from './makeRequests';
import { resultRoute, type FileOutcome, type RunSnapshot } from './run';

/** Draws the printed stamp for a certificate. */
export type DrawStamp = (
  settings: StampAreaSettings,
  certificate?: PkiItem,
) => Promise<{ readonly picture: StampPicture; readonly errorMsgs: readonly ErrorMsg[] }>;

/**
 * Signs, encrypts and archives the files of `order`. The run does not depend on any component, so the user can leave its tab.
 * Ends when the backend worker has responded or crashed.
 */
export const runFileProcessing =
  (order: RunSnapshot, drawStamp: DrawStamp): AppThunk<Promise<void>> =>
  async (dispatch, getState) => {
    const fullRoute = resultRoute(order.key);
    const current = () => getState().documents.runs[fullRoute];
    /** Looks at the list of tabs, because the data of a closed tab is deleted a moment later. */
    const isOpen = () => selectIsOpen(getState(), fullRoute);
    const tell = (errorMsgs: unknown): void => {
      if (isOpen()) dispatch(notifyFailure(fullRoute, errorMsgs));
    };

    dispatch(documentsActions.beginRun({ fullRoute, order }));
    if (selectCommand(getState(), 'signAndEncrypt', order.key)) {
      // The run no longer needs the user, so closing the window must not cancel the command of the web service. Ignore errors: if
      // the worker has crashed, it has lost the command as well.
      invokeBackend('noteServed', order.key).catch(() => {});
    }
    const stamp = await drawnStamp(order, drawStamp, tell);
    // The tab may have been closed while the stamp was drawn.
    if (current()?.order !== order) return;
    dispatch(documentsActions.changeRun({ fullRoute, run: { order, state: 'running', outcomes: [] } }));

    const requests = makeRequests(order, stamp);
    const gathered = new Batcher<FileOutcome>((outcomes) => {
      dispatch(documentsActions.saveOutcomes({ fullRoute, outcomes }));
      tell(outcomes.flatMap(({ errorMsgs }) => errorMsgs));
    });
    let done = 0;
    const heard = requests.map(({ callbackChannel }, place) => {
      const { id } = order.files[place]!;
      return listenToMessage(
        `processFile::${callbackChannel}`,
        (message: ServiceResult<ResultFileInfo[]>) => {
          if (message.data) done++;
          gathered.add({
            id,
            files: (message.data ?? []).map((file) => ({ ...file, id: file.path })),
            errorMsgs: message.errorMsgs ?? [],
          });
        },
      );
    });
    let result: ProcessFileResult | undefined;
    heard.push(
      listenToMessage(`processFile::result${requests[0]?.callbackChannel}`, (message: ProcessFileResult) => {
        result = message;
      }),
    );

    const reason = await invokeBackend('processFile', requests).then(
      () => undefined,
      (errorMsgs: unknown) => errorMsgs,
    );
    heard.forEach((stopHearing) => stopHearing());
    gathered.handOver();
    if (reason) tell(reason);
    if (!isOpen() && result?.resultStatus !== 'Операция выполнена успешно') {
      dispatch(notifyFailure('global', [stoppedByClosing(order, done)]));
    }
    dispatch(endRun(fullRoute, result));
    // The Archive may be open, and its list lacks the copies that were just made in its folder.
    if (order.settings.resultFilesCreateCopy) void dispatch(reloadLocalDocuments({ isUnasked: true }));
    dispatch(answerWithRun(order.key));
    dispatch(checkResults(fullRoute));
  };

/** Checks the signatures among the results that have no final verdict yet. */
const checkResults =
  (fullRoute: string): AppThunk =>
  (dispatch, getState) => {
    const results = getState().documents.processedFiles[fullRoute] ?? [];
    const unsettled = results.filter(({ signProps }) =>
      signProps?.some((signer) => isVerdictAwaited(signer) || isUnanswered(signer)),
    );
    if (unsettled.length > 0) void dispatch(checkSignatures(fullRoute, unsettled, { isPatient: true }));
    // The run has checked the signatures that it made, but not other files, such as signatures of a power of attorney.
    const unchecked = results.filter(
      ({ extname, isMCHD, signProps }) => !signProps && (isMCHD || isSignatureExtension(extname)),
    );
    if (unchecked.length > 0) void dispatch(checkSignatures(fullRoute, unchecked, { isRepeated: true }));
  };

/** Says that the run was stopped, because users who close many tabs at once may not notice it. */
const stoppedByClosing = ({ files, operations }: RunSnapshot, done: number): ErrorMsg => ({
  title: 'Обработка файлов остановлена',
  text: `Вкладка закрыта, ${operations.archiving ? 'архив не создан' : `готово файлов: ${done} из ${files.length}`}`,
  service: SECTION.documents,
  timestamp: timestampOf(),
});

/**
 * Returns the drawn stamp; undefined if none is needed or it cannot be drawn. The error is then reported, and no page is stamped.
 */
async function drawnStamp(
  { operations, settings, imageArea, files }: RunSnapshot,
  drawStamp: DrawStamp,
  tell: (errorMsgs: unknown) => void,
): Promise<StampAreaSettings | undefined> {
  const isWanted = operations.sign && settings.isAddStampToPdf && imageArea;
  if (!isWanted || !files.some(({ path }) => path.toLowerCase().endsWith('.pdf'))) return undefined;
  try {
    const { picture, errorMsgs } = await drawStamp(imageArea, settings.signCertificate);
    tell(errorMsgs);
    const pdfMarkedArea = { ...imageArea.pdfMarkedArea, ...picture, stampImage: undefined };
    return printedStamp({ ...imageArea, pdfMarkedArea });
  } catch (error) {
    tell(error);
    return undefined;
  }
}

/** `result` is undefined if the backend worker has crashed. Files without a result then count as failed. */
const endRun =
  (fullRoute: string, result?: ProcessFileResult): AppThunk =>
  (dispatch, getState) => {
    const run = getState().documents.runs[fullRoute];
    if (!run || run.state === 'preparing' || run.state === 'finished') return;
    const { order } = run;
    const known = new Set(run.outcomes.map(({ id }) => id));
    const untold = order.files.filter(({ id }) => !known.has(id));
    const lost: ErrorMsg = { title: 'Обработка файла прервана', service: SECTION.documents };
    const outcomes = untold.map(({ id }): FileOutcome => ({ id, files: [], errorMsgs: [lost] }));
    dispatch(documentsActions.saveOutcomes({ fullRoute, outcomes }));

    const end: ProcessFileResult = result ?? {
      resultStatus: known.size === 0 ? 'Не удалось выполнить операцию' : 'Операция выполнена с ошибками',
      archive: { archives: [], errors: [] },
      isArchivingSuccessfull: false,
    };
    const { archives, errors } = end.archive;
    if (order.operations.archiving) {
      const type = end.isArchivingSuccessfull ? 'filesSuccess' : 'filesError';
      dispatch(documentsActions.setPercentsOfProcessingLine({ fullRoute, type }));
    }
    const { resultStatus, isArchivingSuccessfull } = end;
    const { operations, pathToFileStorage } = order;
    dispatch(
      documentsActions.setFileProcessResult({
        fullRoute,
        resultStatus,
        archives,
        operations,
        isArchivingSuccessfull,
      }),
    );
    dispatch(documentsActions.reloadLocalDocumentsAfterProcess({ fullRoute, pathToFileStorage }));
    dispatch(notifyFailure(fullRoute, errors));
    const finished = getState().documents.runs[fullRoute];
    if (finished && 'outcomes' in finished) {
      const run = { order, state: 'finished', outcomes: finished.outcomes, result: end } as const;
      dispatch(documentsActions.changeRun({ fullRoute, run }));
    }
  };
