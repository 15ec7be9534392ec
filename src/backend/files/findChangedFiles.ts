import { stat } from 'node:fs/promises';
import { dirname } from 'node:path';
import { factsDiffer } from '../../shared/files/factsDiffer';
import type { FileFacts, FileInfo } from '../../types/fileInfo';
import { waitAtMost, limitConcurrencyByKey, forEachConcurrent } from '../concurrency';
import { statIfExists } from './expectUnchanged';

/** What tells later whether files are still the same; nothing about one that is not there. */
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

/** The user is about to go on, and waits. */
const PATIENCE_MS = 3000;

/** Few enough at once that a drive that is silent leaves others their turn. */
const lookInTurn = limitConcurrencyByKey(4, dirname, (path: string) =>
  statIfExists(path).catch(() => undefined),
);

/** Files as they are at this moment; nothing about those that have gone, or whose drive does not answer soon. */
export async function readFilesAnew(paths: readonly string[]): Promise<FileInfo[]> {
  const found: FileInfo[] = [];
  const look = async (path: string) => {
    const file = await lookInTurn(path);
    if (file) found.push(file);
  };
  await waitAtMost(PATIENCE_MS, Promise.all(paths.map(look)));
  return [...found];
}

/** The looks of routine that have no answer yet, by path: a drive that is silent is asked once, however often somebody wants to know. */
const underWay = new Map<string, Promise<FileFacts[]>>();

function routineLook(path: string): Promise<FileFacts[]> {
  const look = underWay.get(path) ?? factsOf(path).finally(() => underWay.delete(path));
  underWay.set(path, look);
  return look;
}

/**
 * Which of the files are there, and not what they were when they were noted. Whatever differs counts: it only means that they
 * are checked anew. An answer that something hangs on is asked for anew, not shared with routine looks.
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
