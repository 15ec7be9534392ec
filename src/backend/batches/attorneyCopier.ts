import { basename, join, resolve } from 'node:path';
import type { FileInfo } from '../../types/fileInfo';
import type { ResultFileInfo } from '../../types/processing';
import {
  beforeAllExtensions,
  copyFilePromise,
  expectUnchanged,
  getFileInfo,
  haveSameContent,
  isTaken,
  withoutExtensions,
} from '../files';
import { type Batch, isResultAnArchive } from './Batch';

/**
 * Returns the power of attorney and its signatures for the results in `folder`. Copies them there first, unless the results go
 * into an archive.
 */
export type CopyAttorney = (folder: string) => Promise<readonly ResultFileInfo[]>;

/** Returns a function that copies the power of attorney beside the signatures of a batch, once for each folder. */
export function attorneyCopier(batch: Batch): CopyAttorney {
  const carried = new Map<string, Promise<readonly ResultFileInfo[]>>();
  const carry = async (folder: string): Promise<readonly ResultFileInfo[]> => {
    const files = batch.powersOfAttorney;
    // An archive of the results is made from the original files, so no copies are needed for it.
    const used = isResultAnArchive(batch) ? files : await layBeside(files, folder);
    return used.map((file) => ({ ...file, isMCHD: true }));
  };
  return (folder) => {
    const key = resolve(folder);
    if (!carried.has(key)) carried.set(key, carry(folder));
    return carried.get(key)!;
  };
}

/**
 * Copies the files into a folder, unless identical copies are already there. If a name is taken, the power of attorney and its
 * signatures all get the same number, because a signature finds its document by name.
 */
async function layBeside(files: readonly FileInfo[], folder: string): Promise<FileInfo[]> {
  const laid = new Map<string, FileInfo>();
  for (const stem of new Set(files.map(({ path }) => withoutExtensions(path)))) {
    const related = files.filter(({ path }) => withoutExtensions(path) === stem);
    for (const [path, copy] of await layRelated(related, folder)) laid.set(path, copy);
  }
  return files.map(({ path }) => laid.get(path)!);
}

async function layRelated(files: readonly FileInfo[], folder: string): Promise<[string, FileInfo][]> {
  for (let number = 0; ; number++) {
    const places = files.map(({ name }) => join(folder, beforeAllExtensions(name, number)));
    const taken = await Promise.all(places.map(isTaken));
    const isFit = async (place: string, index: number) =>
      !taken[index] || (await haveSameContent(files[index]!.path, place).catch(() => false));
    if ((await Promise.all(places.map(isFit))).includes(false)) continue;
    return Promise.all(
      files.map(async (file, index): Promise<[string, FileInfo]> => {
        const { path } = file;
        const place = places[index]!;
        const copy = taken[index] ? place : await copyFilePromise(path, folder, basename(place));
        await expectUnchanged(file);
        return [path, await getFileInfo(copy)];
      }),
    );
  }
}

/**
 * Returns a filter for the results of each file. It keeps each copy of the power of attorney only in the first results that
 * contain it, because the page lists it only once. If each file has an archive of its own, all results keep it.
 */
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
