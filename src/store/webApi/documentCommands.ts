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
import { areFilesTakenOver, selectCommand } from './commandTabs';
import { webApiActions } from './webApiSlice';

/** Files that are still on their way have a name alone. */
const onTheirWay = (files: readonly ApiFileName[]): readonly DocumentFileEntry[] =>
  files.map(({ name }, place) => ({ id: `${place}`, path: '', name }));

/** A web service wants files signed, packed or encrypted: the user looks at them and begins the run. */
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
    dispatch(documentsActions.saveUploadedForProcessFiles({ fullRoute: route, data: onTheirWay(files) }));
    const parentRoute = selectErrorRoute(getState());
    dispatch(
      userActions.createNewTab({ route, label: 'Подпись и шифрование', parentRoute, isUnasked: true }),
    );
  };

/** A web service wants to know whether signatures are valid. */
export const openVerifyTabFromRequest =
  ({ parsedURL: { key }, question }: ApiQuestion<'verify'>): AppThunk =>
  (dispatch, getState) => {
    const route = verifyRoute(key);
    const files = onTheirWay(question.files);
    const operations = { sign: false, encrypt: false, archiving: false, reverse: true };
    dispatch(documentsActions.setProcessOperations({ index: route, data: operations }));
    dispatch(documentsActions.saveUploadedForProcessFiles({ fullRoute: route, data: files }));
    dispatch(documentsActions.changeReverseDocs({ fullRoute: route, files }));
    const parentRoute = selectErrorRoute(getState());
    dispatch(
      userActions.createNewTab({ route, label: 'Проверка и расшифрование', parentRoute, isUnasked: true }),
    );
  };

/** The files of a command take the place of their names. */
export const receiveFiles =
  ({ key, files }: ApiFiles): AppThunk =>
  (dispatch, getState) => {
    const isVerified = selectCommand(getState(), 'verify', key) !== undefined;
    // The tab may have been closed meanwhile.
    if (!isVerified && !selectCommand(getState(), 'signAndEncrypt', key)) return;
    const fullRoute = isVerified ? verifyRoute(key) : signRoute(key);
    // Services may call several files by one id. What is signed for them goes to them: no folder has to be chosen.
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

/** For each file of the service the first result that is final; or the archive, and whatever is missing in it. */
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

/** A run has ended: a service that has ordered it gets the results, and the tab has done its work. */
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
    // What has failed was told in that tab.
    const failures = [...run.outcomes.flatMap(({ errorMsgs }) => errorMsgs), ...run.result.archive.errors];
    if (failures.length > 0) dispatch(notifyFailure('global', failures));
  };

/** Sends a service what the check of its files has found out. */
export const answerWithChecks =
  (key: string): AppThunk =>
  (dispatch, getState) => {
    const { documents, webApi } = getState();
    const command = selectCommand({ webApi }, 'verify', key);
    if (!command) return;
    const route = verifyRoute(key);
    const listed = new Map(documents.uploadedForProcessFiles[route]?.map((file) => [file.path, file]));
    const areFilesInUse = areFilesTakenOver(getState(), key);
    const resultFiles = (webApi.serviceFiles[key] ?? []).map(({ id, path }) => ({
      id,
      // A check that has failed says nothing of any signer.
      signProps: listed.get(path)?.signProps?.filter(({ verifyError }) => !verifyError),
    }));
    dispatch(answerCommand(command, { resultFiles, isCanceled: false, areFilesInUse }));
    dispatch(userActions.closeTab(route));
  };
