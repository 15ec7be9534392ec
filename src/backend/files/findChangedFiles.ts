import { stat } from 'node:fs/promises';
import { dirname } from 'node:path';
import { factsDiffer } from '../../shared/files/factsDiffer';
import type { FileFacts, FileInfo } from '../../types/fileInfo';
import { waitAtMost, limitConcurrencyByKey, forEachConcurrent } from '../concurrency';
import { statIfExists } from './expectUnchanged';

/** Returns the current state of the files, to detect later changes. Files that cannot be accessed are left out. */
export async function factsOf(...paths: readonly string[]): Promise<FileFacts[]> {
  const facts = await Promise.all(
    paths.map((path) =>
      stat(path).then(
        ({ size, mtime, ctime }): FileFacts[] => [{ path, size, mtime, ctime }],
        () => [],
      ),
    ),
  );
  return facts.flat();
}

/** In milliseconds. The user is waiting for the answer, so drives that do not respond by then are ignored. */
const PATIENCE_MS = 3000;

/** Limits the checks per folder. Otherwise, a drive that does not respond would block all threads that access files. */
const lookInTurn = limitConcurrencyByKey(4, dirname, (path: string) =>
  statIfExists(path).catch(() => undefined),
);

/**
 * Returns the current properties of the files. Files that do not exist, or whose drive does not respond in time, are left out.
 */
export async function readFilesAnew(paths: readonly string[]): Promise<FileInfo[]> {
  const found: FileInfo[] = [];
  const look = async (path: string) => {
    const file = await lookInTurn(path);
    if (file) found.push(file);
  };
  await waitAtMost(PATIENCE_MS, Promise.all(paths.map(look)));
  return [...found];
}

/** Pending routine checks by path. A drive that does not respond is asked only once, although the window repeats these checks. */
const underWay = new Map<string, Promise<FileFacts[]>>();

function routineLook(path: string): Promise<FileFacts[]> {
  const look = underWay.get(path) ?? factsOf(path).finally(() => underWay.delete(path));
  underWay.set(path, look);
  return look;
}

/**
 * Returns the paths of files whose size or times differ from their earlier state. Files that do not exist are left out. Set
 * `isRoutine` for periodic checks. They share a pending check of the same file, so that a drive that does not respond is asked
 * only once.
 */
export async function findChangedFiles(
  files: readonly FileFacts[],
  { isRoutine = false } = {},
): Promise<string[]> {
  const changed: string[] = [];
  const hasChanged = async (noted: FileFacts): Promise<boolean> => {
    const [now] = await (isRoutine ? routineLook(noted.path) : factsOf(noted.path));
    return now !== undefined && factsDiffer(noted, now);
  };
  await forEachConcurrent(files, hasChanged, (isOther, { path }) => isOther && changed.push(path));
  return changed;
}
