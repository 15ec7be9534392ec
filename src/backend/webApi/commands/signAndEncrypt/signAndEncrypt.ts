import type { ApiOperationReply, ApiQuestion } from '../../../../types/webApi';
import { callMainApi, sendMessageToRendererChannel } from '../../../channel/workerMessages';
import { messageOf } from '../../../failure';
import { dataBase } from '../../../singletons';
import { ApiFailure, CANCELED, NotDelivered } from '../../ApiFailure';
import { askParameters, defaultDiagnostics } from '../../askParameters';
import { askUser } from '../../askUser';
import { localPath } from '../../localPath';
import { beginAnswer, isLocal, setMethod, type Command } from '../../runningCommands';
import { reportToUser } from '../../reportToUser';
import { makeOrderFolder, removeOrderFolder } from '../orderFolder';
import { requireSecureUrls } from './requireSecureUrls';
import { describeMissing, getFiles, withToken, type Fetched } from './getFiles';
import { saveUndeliveredResults } from './saveUndeliveredResults';
import { finalizeVerdicts } from './finalizeVerdicts';
import { backUpDuringUpload } from './resultBackups';
import { processProps, proposedProps } from './processProps';
import { PARAMETERS_METHOD, readOrder, type Order } from './readOrder';
import { isCompleted, prepareFilesToSend, resultMethod, saveResults, sendResults } from './results';

/**
 * Lets the user sign, archive and encrypt the files of a command, or check their signatures. Returns false if a result is
 * missing.
 */
export async function runSignAndEncrypt(command: Command): Promise<boolean> {
  const order = readOrder(
    await askParameters(
      command,
      PARAMETERS_METHOD,
      isLocal(command) ? {} : { diagnostic: await defaultDiagnostics() },
    ),
  );
  const method = resultMethod(order);
  setMethod(command, method);
  if (!isLocal(command)) requireSecureUrls(order);
  const folder = await makeOrderFolder(command);

  // Throws if the URL is invalid, before the user has done any work.
  const url = isLocal(command) ? '' : withToken(order.uploader || command.responseUrl, order.extra.token);
  const fetched = getFiles(command, order, folder);
  // Avoids an unhandled rejection if the user cancels before `fetched` is awaited.
  fetched.catch(() => {});
  const { resultFiles, isCanceled, areFilesInUse } = await carryOut(command, order, fetched);
  if (isCanceled) {
    // Running downloads are aborted when the command ends. Delete their folder after that.
    if (!areFilesInUse) void Promise.allSettled([fetched]).then(() => removeOrderFolder(folder));
    throw new ApiFailure(method, CANCELED, url);
  }
  // The user is done: from here on, closing the window does not cancel the command.
  beginAnswer(command);
  // The user may have closed the window, believing that everything was signed. Show it if a file was not.
  if (!order.isVerification && resultFiles.some(({ path }) => !path)) callMainApi('utilShowWindow');
  // Sending large results takes a while. If the user quits, the program asks whether to wait.
  if (!order.isVerification) callMainApi('addBusyProcess');
  const removeCopies = url && !order.isVerification ? backUpDuringUpload(url, resultFiles) : undefined;
  try {
    const { files, missing } = await fetched;
    const paths = (order.isVerification ? files : resultFiles).map(({ path }) => path);
    const settled = await finalizeVerdicts(resultFiles, paths, command.over);
    const entries = await prepareFilesToSend(settled, missing, order);
    if (isLocal(command)) await saveResults(command, order, entries);
    else await sendResults(command, order, entries, url);
    if (!areFilesInUse) await removeOrderFolder(folder);
    return isCompleted(entries);
  } catch (error) {
    throw new NotDelivered(messageOf(error), await saveUndeliveredResults(resultFiles));
  } finally {
    await removeCopies?.();
    if (!order.isVerification) callMainApi('removeBusyProcess');
  }
}

async function carryOut(
  command: Command,
  order: Order,
  fetched: Promise<Fetched>,
): Promise<ApiOperationReply> {
  const files = order.files.map(({ id, name }) => ({ id, name }));
  if (!order.isVerification) {
    const { operations, extra, archive, isArchiveAlone } = order;
    const pathToSaveFile = isLocal(command) ? localPath(order.uploader) : '';
    return askWithFiles('signAndEncrypt', command, order, fetched, {
      files: archive ? [{ id: archive.id, name: archive.name }] : files,
      processOperations: {
        sign: operations.includes('SIGN'),
        archiving: operations.includes('ARCHIVE') || isArchiveAlone,
        encrypt: operations.includes('ENCRYPT'),
      },
      processProps: await processProps(extra, pathToSaveFile),
      proposedProps: await proposedProps(command),
    });
  }
  if (!dataBase.getPropByNameTrastedService(command.hostname, 'verifySignBackgroundMode')) {
    return askWithFiles('verify', command, order, fetched, { files });
  }
  const { files: checked, missing } = await fetched;
  if (missing.length > 0) {
    const { names, reasons } = describeMissing(missing);
    reportToUser([`Не получены ${names.join(', ')}`, ...reasons].join('. '), {
      title: 'Проверены не все документы веб-сервиса',
    });
  }
  return { resultFiles: checked.map(({ id, signProps }) => ({ id, signProps })), isCanceled: false };
}

/**
 * Shows the command while its files are still being downloaded, so that the user can reject it early. If files are missing, asks
 * whether to continue without them.
 */
async function askWithFiles<K extends 'signAndEncrypt' | 'verify'>(
  kind: K,
  command: Command,
  order: Order,
  fetched: Promise<Fetched>,
  question: ApiQuestion<K>['question'],
): Promise<ApiOperationReply> {
  const answer: Promise<ApiOperationReply> = askUser(kind, command, question);
  const prepared = fetched.then(async ({ files, missing }) => {
    const isRefused =
      missing.length > 0 && (await askUser('missingFiles', command, describeMissing(missing))).isCanceled;
    if (isRefused) return { resultFiles: [], isCanceled: true };
    sendMessageToRendererChannel('apiFiles', { key: command.key, files });
    return answer;
  });
  return Promise.race([answer, prepared]);
}
