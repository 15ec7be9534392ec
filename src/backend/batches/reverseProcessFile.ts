import { withAbortSignal } from '../../../platform/crypto';
import { SECTION } from '../../constants/sections';
import type { ReverseProcessRequest } from '../../types/batches';
import type { ReverseBatch } from '../../types/messages';
import { reverseProcess } from '../crypto/reverseProcess';
import { reportAll } from '../report';
import { statusOf } from './finishBatch';
import { cancelledFileError, journalCancelled } from './steps';
import type { Tell } from './processFile';
import { forEachConcurrent } from '../concurrency';

/**
 * Removes the outermost signature or encryption of each file, and unpacks archives if `unzipNeeded` is set. The page gets a
 * message as soon as a file is done, and one for all files at the end. After `stop`, no further file is processed.
 */
export async function reverseProcessFile(
  { files, unzipNeeded }: ReverseBatch,
  tell: Tell,
  stop?: AbortSignal,
): Promise<void> {
  const [first] = files;
  if (!first) return;
  let failures = 0;
  const work = async ({ filePath, tmpDirName, callbackChannel }: ReverseProcessRequest) => {
    const result = stop?.aborted
      ? { data: [], errorMsgs: [cancelledFileError(filePath)] }
      : await withAbortSignal(stop, () => reverseProcess([filePath], tmpDirName, unzipNeeded, true));
    // Sent at once, not in the order of the files, so that a large archive does not delay the results of other files.
    tell(`reverseProcessFile::${callbackChannel}`, result);
    return result;
  };
  await forEachConcurrent(files, work, (result) => {
    if (result.errorMsgs.length === 0) return;
    failures++;
    const about = { service: SECTION.documents, operation: 'Обратные операции' };
    if (!stop?.aborted) reportAll(result.errorMsgs, about);
  });
  if (stop?.aborted) journalCancelled(files.length - failures, files.length);
  const resultStatus = statusOf(failures > 0, failures === files.length);
  tell(`reverseProcessFile::result${first.callbackChannel}`, { resultStatus });
}
