import { getFileInfo } from '../../src/backend/files';
import { forEachConcurrent } from '../../src/backend/concurrency';
import type { FileInfo } from '../../src/types/fileInfo';

export interface Facts {
  readonly files: FileInfo[];
  readonly failures: unknown[];
}

/**
 * The properties of files, in their order. On a silent drive each look holds a thread that the window and the start of programs
 * need, too: only a few are taken at once.
 */
export async function readFacts(paths: readonly string[]): Promise<Facts> {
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
