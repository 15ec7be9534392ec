import type { ProcessFileRequest, ProcessFileResult, ResultStatus, ReverseProcessRequest } from '../batches';
import type { ServiceResult } from '../errors';
import type { ResultFileInfo } from '../processing';

/** Operations on many files. The results are sent file by file on the `BatchChannels`. */
export interface BatchWorkerFunctions {
  processFile(requests: readonly ProcessFileRequest[]): void;
  /** Stops the batches that use this subfolder of the temp folder, and resolves when they have ended. */
  stopProcessFile(tmpDirName: string): void;
  /** Removes the outer layer of each file: extracts the signed document, decrypts the file, or unpacks it. */
  reverseProcessFile(batch: ReverseBatch): void;
}

export interface ReverseBatch {
  readonly files: readonly ReverseProcessRequest[];
  /** Also unpacks ZIP files. */
  readonly unzipNeeded: boolean;
}

/**
 * Each name ends with the `callbackChannel` of a request. With "result" before that, the message is the result of the whole
 * batch.
 */
export interface BatchChannels {
  [processFile: `processFile::${string}`]: ServiceResult<ResultFileInfo[]> | ProcessFileResult;
  [reverseProcessFile: `reverseProcessFile::${string}`]:
    ServiceResult<ResultFileInfo[]> | { readonly resultStatus: ResultStatus };
}
