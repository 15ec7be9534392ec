import { resolve } from 'node:path';
import type { ResultFileInfo } from '../../types/processing';
import { copyFilePromise, getFileInfo, isFileExistsAndSame } from '../files';
import { type Batch, isResultAnArchive } from './Batch';

/** Gives the power of attorney and its signatures as they lie with the results in a folder. */
export type CarryAttorney = (folder: string) => Promise<readonly ResultFileInfo[]>;

/** Lays the power of attorney and its signatures beside the signatures of a batch, once in each folder. */
export function attorneyCarrier(batch: Batch): CarryAttorney {
  const carried = new Map<string, Promise<readonly ResultFileInfo[]>>();
  const carry = async (folder: string): Promise<readonly ResultFileInfo[]> => {
    const files: ResultFileInfo[] = [];
    for (const file of batch.powersOfAttorney) {
      // Archives take the files from where they are.
      const used = isResultAnArchive(batch)
        ? file
        : ((await isFileExistsAndSame(file.path, folder)) ??
          (await getFileInfo(await copyFilePromise(file.path, folder))));
      files.push({ ...used, isMCHD: true });
    }
    return files;
  };
  return (folder) => {
    const key = resolve(folder);
    if (!carried.has(key)) carried.set(key, carry(folder));
    return carried.get(key)!;
  };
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
