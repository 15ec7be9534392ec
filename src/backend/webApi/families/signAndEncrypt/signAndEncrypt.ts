/*
 * Takes an order to sign, archive, encrypt or verify files from its parameters to its answer. The
 * user is asked while the files are still being fetched into a folder made for this order, and the
 * outcome is then saved locally or sent to the service. A verification skips the question if the
 * setting for the host says so. The folder is removed once the results are saved or delivered.
 */
import type { ApiOperationReply, ApiQuestion } from '../../../../types/webApi';
import { sendMessageToRendererChannel } from '../../../channel/workerMessages';
import { dataBase } from '../../../singletons';
import { ApiFailure, CANCELED } from '../../ApiFailure';
import { askParameters, defaultDiagnostics } from '../../askParameters';
import { askUser } from '../../askUser';
import { localPath } from '../../localPath';
import { isLocal, setMethod, type Command } from '../../runningCommands';
import { tellUser } from '../../tellUser';
import { makeOrderFolder, removeOrderFolder } from '../orderFolder';
import { getFiles, withToken } from './getFiles';
import { processProps, proposedProps } from './processProps';
import { PARAMETERS, readOrder, type Order } from './readOrder';
import { describeResults, RejectedError, resultMethod, saveResults, sendResults } from './results';

/** Has files signed, packed and encrypted, or their signatures checked; the user looks at them first. */
export async function runSignAndEncrypt(command: Command): Promise<void> {
  const order = readOrder(
    await askParameters(
      command,
      PARAMETERS,
      isLocal(command) ? {} : { diagnostic: await defaultDiagnostics() },
    ),
  );
  const method = resultMethod(order);
  setMethod(command, method);
  const folder = await makeOrderFolder(command);

  // A wrong address is refused before anybody has worked for it.
  const url = isLocal(command) ? '' : withToken(order.uploader || command.responseUrl, order.extra.token);
  const { resultFiles, isCanceled } = await carryOut(command, order, folder);
  if (isCanceled) throw new ApiFailure(method, CANCELED, url);
  const entries = await describeResults(resultFiles, order);
  if (isLocal(command)) await saveResults(command, order, entries);
  else if (!(await isDelivered(() => sendResults(command, order, entries, url)))) return;
  // A refused delivery returns before this line, so the order's folder is then still on disk.
  await removeOrderFolder(folder);
}

/** A service that has refused its results needs no further answer; the user has to know. */
async function isDelivered(send: () => Promise<void>): Promise<boolean> {
  try {
    await send();
    return true;
  } catch (error) {
    // Just a refusal is settled here, by telling the user. Any other error goes on to the caller
    // as a failure of the command.
    if (!(error instanceof RejectedError)) throw error;
    tellUser(error, { title: 'Результаты не переданы веб-сервису' });
    return false;
  }
}

async function carryOut(command: Command, order: Order, folder: string): Promise<ApiOperationReply> {
  const files = order.files.map(({ id, name }) => ({ id, name }));
  if (!order.isVerification) {
    const { operations, extra, archive, isArchiveAlone } = order;
    const pathToSaveFile = isLocal(command) ? localPath(order.uploader) : '';
    // An archive in the order takes the place of the whole file list in the question.
    // `isArchiveAlone` turns archiving on even if `operations` lacks `ARCHIVE`.
    return askWithFiles('signAndEncrypt', command, order, folder, {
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
    return askWithFiles('verify', command, order, folder, { files });
  }
  // No question is asked here, so the signatures that come with the fetched files are the result,
  // and `isCanceled` is fixed at false.
  return { resultFiles: (await getFiles(command, order, folder)).map(withoutPath), isCanceled: false };
}

/**
 * Keeps just the id and the signatures, so that a verification hands no files back as results.
 */
const withoutPath = ({ id, signProps }: ApiOperationReply['resultFiles'][number]) => ({ id, signProps });

/** The user sees at once what is wanted, and may refuse while the files are still on their way. */
async function askWithFiles<K extends 'signAndEncrypt' | 'verify'>(
  kind: K,
  command: Command,
  order: Order,
  folder: string,
  question: ApiQuestion<K>['question'],
): Promise<ApiOperationReply> {
  const answer: Promise<ApiOperationReply> = askUser(kind, command, question);
  const prepared = getFiles(command, order, folder).then((files) => {
    sendMessageToRendererChannel('apiFiles', { key: command.key, files });
    return answer;
  });
  // `prepared` ends in `answer`, so the race matters in two cases: the user replies before the
  // files are there, or fetching them fails before the user replies. Awaiting the two in turn
  // would hold up one or the other.
  const { resultFiles, isCanceled } = await Promise.race([answer, prepared]);
  return { resultFiles: order.isVerification ? resultFiles.map(withoutPath) : resultFiles, isCanceled };
}
