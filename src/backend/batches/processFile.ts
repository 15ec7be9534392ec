import { basename } from 'node:path';
import { withAbortSignal } from '../../../platform/crypto';
import { SECTION } from '../../constants/sections';
import type { ProcessFileRequest, ProcessFileResult } from '../../types/batches';
import type { PageChannels } from '../../types/messages';
import { report } from '../report';
import { attorneyCopier, attorneyLister } from './attorneyCopier';
import { type Batch, openBatch } from './Batch';
import { finishBatch, type FinishedFile } from './finishBatch';
import { failedOutcome, type FileOutcome, processOneFile } from './processOneFile';
import { serializeByKey, forEachConcurrent } from '../concurrency';
import { cancelledFileError, type Job } from './steps';

/** Sends a message to the page. */
export type Tell = <K extends keyof PageChannels>(channel: K, data: PageChannels[K]) => void;

type TellOutcome = (outcome: FileOutcome, request: ProcessFileRequest) => void;

/**
 * Signs, stamps, archives, encrypts and copies files as requested. The page gets one message for each file, in the order of the
 * requests, and one for the whole batch. Never rejects. Aborting `stop` cancels all files that are not finished.
 */
export async function processFile(
  requests: readonly ProcessFileRequest[],
  tell: Tell,
  stop?: AbortSignal,
): Promise<void> {
  const [first] = requests;
  if (!first) return;
  const tellOutcome: TellOutcome = ({ files, error }, { callbackChannel }) =>
    tell(`processFile::${callbackChannel}`, {
      ...(files && { data: [...files] }),
      ...(error && { errorMsgs: [error] }),
    });
  const result = await openBatch(first, stop).then(
    (batch) => withAbortSignal(stop, () => runBatch(batch, requests, tellOutcome, stop)),
    (cause: unknown) => refuseBatch(cause, requests, tellOutcome),
  );
  tell(`processFile::result${first.callbackChannel}`, result);
}

type Item = Pick<Job, 'request' | 'turn'>;

async function runBatch(
  batch: Batch,
  requests: readonly ProcessFileRequest[],
  tellOutcome: TellOutcome,
  stop?: AbortSignal,
): Promise<ProcessFileResult> {
  const copyAttorney = attorneyCopier(batch);
  const listed = attorneyLister(batch);
  const finished: FinishedFile[] = [];
  // Files with the same name are processed one after another, so that their results are numbered in the order of the requests.
  const work = serializeByKey(
    ({ request }: Item) => basename(request.filePath),
    async (item) => {
      const outcome = stop?.aborted ? undefined : await processOneFile(batch, copyAttorney, item);
      const isGivenUp = !outcome || (stop?.aborted && outcome.error && !outcome.files);
      return isGivenUp ? failedOutcome(cancelledFileError(item.request.filePath)) : outcome;
    },
  );
  const begin = (request: ProcessFileRequest, turn: Item['turn']) => work({ request, turn });
  await forEachConcurrent(requests, begin, (made, request) => {
    const outcome = { ...made, files: made.files && listed(made.files) };
    if (outcome.error && !stop?.aborted) report(outcome.error, {});
    tellOutcome(outcome, request);
    // `files` is dropped, because the page already has it. With tens of thousands of files, the certificates of their signers
    // would fill the memory.
    finished.push({ filePath: request.filePath, outcome: { ...outcome, files: undefined } });
  });
  return finishBatch(batch, finished, stop);
}

/** Sends the error for each file, because the page expects one message for each of them. */
function refuseBatch(
  cause: unknown,
  requests: readonly ProcessFileRequest[],
  tellOutcome: TellOutcome,
): ProcessFileResult {
  const about = { service: SECTION.documents, title: 'Ошибка обработки файла' };
  const error = report(cause, { functionName: 'processFile error', ...about });
  for (const request of requests) tellOutcome(failedOutcome(error), request);
  return {
    resultStatus: 'Операция выполнена с ошибками',
    archive: { archives: [], errors: [error] },
    isArchivingSuccessfull: false,
  };
}
