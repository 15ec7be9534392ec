import type { ProcessFileRequest, ProcessFileResult, ResultStatus, ReverseProcessRequest } from '../batches';
import type { ServiceResult } from '../errors';
import type { ResultFileInfo } from '../processing';

/** Operations on many files. They answer with nothing: each file is told about on a channel of its own. */
export interface BatchWorkerFunctions {
  processFile(requests: readonly ProcessFileRequest[]): void;
  /** No further file is begun. Answers when all that works in this subfolder of the temp folder has ended. */
  stopProcessFile(tmpDirName: string): void;
  reverseProcessFile(batch: ReverseBatch): void;
}

export interface ReverseBatch {
  readonly files: readonly ReverseProcessRequest[];
  /** Archives are unpacked as well. */
  readonly unzipNeeded: boolean;
}

/** The names end in the `callbackChannel` of a request; with "result" before it stands the outcome of all files. */
export interface BatchChannels {
  [processFile: `processFile::${string}`]: ServiceResult<ResultFileInfo[]> | ProcessFileResult;
  [reverseProcessFile: `reverseProcessFile::${string}`]:
    ServiceResult<ResultFileInfo[]> | { readonly resultStatus: ResultStatus };
}
