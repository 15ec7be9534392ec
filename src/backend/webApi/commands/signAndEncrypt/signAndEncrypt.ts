import type { ApiOperationReply, ApiQuestion } from '../../../../types/webApi';
import { callMainApi, sendMessageToRendererChannel } from '../../../channel/workerMessages';
import { messageOf } from '../../../failure';
import { dataBase } from '../../../singletons';
import { ApiFailure, CANCELED, NotDelivered } from '../../ApiFailure';
import { askParameters, defaultDiagnostics } from '../../askParameters';
import { askUser } from '../../askUser';
import { localPath } from '../../localPath';
import { beginAnswer, isLocal, setMethod, type Command } from '../../runningCommands';
import { tellUser } from '../../tellUser';
import { makeOrderFolder, removeOrderFolder } from '../orderFolder';
import { expectProtectedWays } from './expectProtectedWays';
import { describeMissing, getFiles, withToken, type Fetched } from './getFiles';
import { keepResults } from './keepResults';
import { finalizeVerdicts } from './finalizeVerdicts';
import { backUpDuringUpload } from './resultBackups';
import { processProps, proposedProps } from './processProps';
import { PARAMETERS, readOrder, type Order } from './readOrder';
import { isCompleted, prepareFilesToSend, resultMethod, saveResults, sendResults } from './results';

/** Has files signed, packed and encrypted, or their signatures checked; the user looks at them first. */
export async function runSignAndEncrypt(command: Command): Promise<boolean> {
  const order = readOrder(
    await askParameters(
      command,
      PARAMETERS,
      isLocal(command) ? {} : { diagnostic: await defaultDiagnostics() },
    ),
  );
  const method = resultMethod(order);
  setMethod(command, method);
  if (!isLocal(command)) expectProtectedWays(order);
  const folder = await makeOrderFolder(command);

  // A wrong address is refused before anybody has worked for it.
  const url = isLocal(command) ? '' : withToken(order.uploader || command.responseUrl, order.extra.token);
  const fetched = getFiles(command, order, folder);
  // Whoever waits for the files hears it; the user may have refused the order before.
  fetched.catch(() => {});
  const { resultFiles, isCanceled, areFilesInUse } = await carryOut(command, order, fetched);
  if (isCanceled) {
    // Those that are still on their way break off when the command is over.
    if (!areFilesInUse) void Promise.allSettled([fetched]).then(() => removeOrderFolder(folder));
    throw new ApiFailure(method, CANCELED, url);
  }
  // The user has done his part: closing the window takes nothing back.
  beginAnswer(command);
  // He may have closed it by now, sure that all was signed: the window tells him what was not.
  if (!order.isVerification && resultFiles.some(({ path }) => !path)) callMainApi('utilShowWindow');
  // Large results take a while: whoever quits meanwhile is asked whether to wait.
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
    throw new NotDelivered(messageOf(error), await keepResults(resultFiles));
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
    tellUser([`Не получены ${names.join(', ')}`, ...reasons].join('. '), {
      title: 'Проверены не все документы веб-сервиса',
    });
  }
  return { resultFiles: checked.map(({ id, signProps }) => ({ id, signProps })), isCanceled: false };
}

/**
 * The user sees at once what is wanted, and may refuse while the files are still on their way. He begins only when he knows
 * that some have not come.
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
