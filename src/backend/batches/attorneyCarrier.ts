import { basename, resolve } from 'node:path';
import type { FileInfo } from '../../types/fileInfo';
import type { ResultFileInfo } from '../../types/processing';
import { copyFilePromise, getFileInfo, isFileExistsAndSame, namesTogether } from '../files';
import { type Batch, isResultAnArchive } from './Batch';

/** Gives the power of attorney and its signatures as they lie with the results in a folder. */
export type CarryAttorney = (folder: string) => Promise<readonly ResultFileInfo[]>;

/** Lays the power of attorney and its signatures beside the signatures of a batch, once in each folder. */
export function attorneyCarrier(batch: Batch): CarryAttorney {
  const carried = new Map<string, Promise<readonly ResultFileInfo[]>>();
  const carry = async (folder: string): Promise<readonly ResultFileInfo[]> => {
    const files = batch.powersOfAttorney;
    // An archive takes them from where they lie: no copies are needed.
    const used = isResultAnArchive(batch) ? files : await layBeside(files, folder);
    return used.map((file) => ({ ...file, isMCHD: true }));
  };
  return (folder) => {
    const key = resolve(folder);
    if (!carried.has(key)) carried.set(key, carry(folder));
    return carried.get(key)!;
  };
}

/** Files that lie there already are used as they are. */
async function layBeside(files: readonly FileInfo[], folder: string): Promise<FileInfo[]> {
  const present = await Promise.all(files.map(({ path }) => isFileExistsAndSame(path, folder)));
  const missing = files.filter((_, index) => !present[index]).map(({ path }) => path);
  const names = await namesTogether(
    missing.map((path) => basename(path)),
    folder,
  );
  const laid: FileInfo[] = [];
  for (const [index, { path }] of files.entries()) {
    const copy = () => copyFilePromise(path, folder, names[missing.indexOf(path)]);
    laid.push(present[index] ?? (await getFileInfo(await copy())));
  }
  return laid;
}

/** The page lists a power of attorney once, unless each file has an archive of its own with it. */
export function attorneyLister(batch: Batch): (files: readonly ResultFileInfo[]) => ResultFileInfo[] {
  const listed = new Set<string>();
  const isRepeated = batch.isEachArchived || batch.isDetachedSignAndEncrypt;
  return (files) =>
    files.filter(({ path, isMCHD }) => {
      if (!isMCHD || isRepeated) return true;
      const isNew = !listed.has(path);
      listed.add(path);
      return isNew;
    });
}
