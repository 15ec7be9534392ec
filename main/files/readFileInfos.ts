import { getFileInfo } from '../../src/backend/files';
import { forEachConcurrent } from '../../src/backend/concurrency';
import type { FileInfo } from '../../src/types/fileInfo';

export interface FileInfoResults {
  readonly files: FileInfo[];
  readonly failures: unknown[];
}

/**
 * Reads the properties of files, in the order of `paths`. Only a few files are read at once: each read from an unreachable drive
 * blocks one of the threads for file access, and requests of the window need these threads, too.
 */
export async function readFileInfos(paths: readonly string[]): Promise<FileInfoResults> {
  const files: FileInfo[] = [];
  const failures: unknown[] = [];
  const look = (path: string): Promise<() => unknown> =>
    getFileInfo(path).then(
      (file) => () => files.push(file),
      (error: unknown) => () => failures.push(error),
    );
  await forEachConcurrent(paths, look, (take) => take());
  return { files, failures };
}
