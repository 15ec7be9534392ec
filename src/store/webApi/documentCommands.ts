import type { DocumentFileEntry } from '../../types/documents';
import type { ApiFileName, ApiFiles, ApiQuestion, ApiResultFile } from '../../types/webApi';
import { checkSignatures } from '../documents/checkSignatures';
import { documentsActions } from '../documents/documentsSlice';
import { hasFailed, type Run, resultRoute, signRoute, verifyRoute } from '../documents/run/run';
import { canBeChecked, isVerdictAwaited } from '../documents/signatureVerdict';
import type { AppThunk } from '../state';
import { routeFamily } from '../user/routes';
import { selectErrorRoute } from '../user/selectors';
import { notifyFailure } from '../user/notifyFailure';
import { userActions } from '../user/userSlice';
import { answerCommand } from './answers';
import { areFilesInUseElsewhere, selectCommand } from './commandTabs';
import { webApiActions } from './webApiSlice';

/** Lists files that are still being downloaded. Only their names are known. */
const pendingFiles = (files: readonly ApiFileName[]): readonly DocumentFileEntry[] =>
  files.map(({ name }, place) => ({ id: `${place}`, path: '', name }));

/** Opens a tab with files that a web service wants to have signed, archived or encrypted. The user starts the run. */
export const openSignAndEncryptTabFromRequest =
  ({ parsedURL: { key, hostname }, question }: ApiQuestion<'signAndEncrypt'>): AppThunk =>
  (dispatch, getState) => {
    const route = signRoute(key);
    const { files, processOperations, processProps, proposedProps } = question;
    const settings = {
      ...proposedProps,
      encryptCertificates: [],
      contacts: [],
      ...processProps,
      signProfile: hostname,
    };
    dispatch(documentsActions.saveProcessSettings({ fullRoute: route, settings }));
    dispatch(
      documentsActions.setProcessOperations({ index: route, data: { ...processOperations, reverse: false } }),
    );
    dispatch(documentsActions.initPdfStampAreas({ fullRoute: route }));
    dispatch(documentsActions.saveUploadedForProcessFiles({ fullRoute: route, data: pendingFiles(files) }));
    const parentRoute = selectErrorRoute(getState());
    dispatch(
      userActions.createNewTab({ route, label: 'Подпись и шифрование', parentRoute, isUnasked: true }),
    );
  };

/** Opens a tab with files whose signatures a web service wants to have verified. */
export const openVerifyTabFromRequest =
  ({ parsedURL: { key }, question }: ApiQuestion<'verify'>): AppThunk =>
  (dispatch, getState) => {
    const route = verifyRoute(key);
    const files = pendingFiles(question.files);
    const operations = { sign: false, encrypt: false, archiving: false, reverse: true };
    dispatch(documentsActions.setProcessOperations({ index: route, data: operations }));
    dispatch(documentsActions.saveUploadedForProcessFiles({ fullRoute: route, data: files }));
    dispatch(documentsActions.changeReverseDocs({ fullRoute: route, files }));
    const parentRoute = selectErrorRoute(getState());
    dispatch(
      userActions.createNewTab({ route, label: 'Проверка и расшифрование', parentRoute, isUnasked: true }),
    );
  };

/** Shows the downloaded files of a command in its tab, in place of their names. */
export const receiveFiles =
  ({ key, files }: ApiFiles): AppThunk =>
  (dispatch, getState) => {
    const isVerified = selectCommand(getState(), 'verify', key) !== undefined;
    // The tab may have been closed during the download.
    if (!isVerified && !selectCommand(getState(), 'signAndEncrypt', key)) return;
    const fullRoute = isVerified ? verifyRoute(key) : signRoute(key);
    // Rows of documents have their path as id. Without `fromTmpDir`, the user need not choose a folder for the results, which are
    // sent to the service.
    const data = files.map((file) => ({
      ...file,
      id: file.path,
      fromTmpDir: isVerified ? file.fromTmpDir : undefined,
    }));
    dispatch(webApiActions.saveServiceFiles({ key, files }));
    dispatch(documentsActions.deleteAllUploadedFiles(fullRoute));
    dispatch(documentsActions.saveUploadedForProcessFiles({ fullRoute, data }));
    if (!isVerified) return;
    dispatch(documentsActions.changeReverseDocs({ fullRoute, reverseNodes: [] }));
    dispatch(documentsActions.changeReverseDocs({ fullRoute, files: data }));
    const checked = data.filter(canBeChecked);
    const checks = checked.map(({ id, signProps, whyUnchecked }) => ({
      fileId: id,
      data: signProps?.length ? signProps : [{ verifyError: true, reason: whyUnchecked }],
    }));
    dispatch(documentsActions.updateFilesInfo({ routeName: routeFamily(fullRoute), fullRoute, checks }));
    const awaited = checked.filter(({ signProps }) => signProps?.some(isVerdictAwaited));
    if (awaited.length > 0) void dispatch(checkSignatures(fullRoute, awaited, { isPatient: true }));
  };

/**
 * Returns the final result of each file. If the run has made an archive, returns the archive, and files that are missing in it
 * with an empty path.
 */
function resultsOf(
  { outcomes, result }: Extract<Run, { state: 'finished' }>,
  { files }: ApiFiles,
): ApiResultFile[] {
  const archive = result.archive.archives.at(-1);
  if (result.isArchivingSuccessfull && archive) {
    const done = new Set(outcomes.filter((outcome) => !hasFailed(outcome)).map(({ id }) => id));
    const missing = files.filter(({ path }) => !done.has(path));
    return [{ path: archive.path }, ...missing.map(({ id }) => ({ id, path: '' }))];
  }
  const made = new Map(outcomes.map((outcome) => [outcome.id, outcome.files]));
  return files.map(({ id, path }) => {
    const final = made.get(path)?.find(({ isFinal }) => isFinal);
    return { id, path: final?.path ?? '', signProps: final?.signProps };
  });
}

/** Sends the results of a finished run to the web service that has requested it, and closes the tab. */
export const answerWithRun =
  (key: string): AppThunk =>
  (dispatch, getState) => {
    const { documents, webApi } = getState();
    const command = selectCommand({ webApi }, 'signAndEncrypt', key);
    const run = documents.runs[resultRoute(key)];
    if (!command || run?.state !== 'finished') return;
    const resultFiles = resultsOf(run, { key, files: webApi.serviceFiles[key] ?? [] });
    dispatch(answerCommand(command, { resultFiles, isCanceled: false }));
    dispatch(userActions.closeTab(resultRoute(key)));
    // The closed tab has shown the errors, so show them again for the whole program.
    const failures = [...run.outcomes.flatMap(({ errorMsgs }) => errorMsgs), ...run.result.archive.errors];
    if (failures.length > 0) dispatch(notifyFailure('global', failures));
  };

/** Sends the results of the signature check to the web service, and closes the tab. */
export const answerWithChecks =
  (key: string): AppThunk =>
  (dispatch, getState) => {
    const { documents, webApi } = getState();
    const command = selectCommand({ webApi }, 'verify', key);
    if (!command) return;
    const route = verifyRoute(key);
    const listed = new Map(documents.uploadedForProcessFiles[route]?.map((file) => [file.path, file]));
    const areFilesInUse = areFilesInUseElsewhere(getState(), key);
    const resultFiles = (webApi.serviceFiles[key] ?? []).map(({ id, path }) => ({
      id,
      // Leave out failed checks, because they contain no information about a signer.
      signProps: listed.get(path)?.signProps?.filter(({ verifyError }) => !verifyError),
    }));
    dispatch(answerCommand(command, { resultFiles, isCanceled: false, areFilesInUse }));
    dispatch(userActions.closeTab(route));
  };
