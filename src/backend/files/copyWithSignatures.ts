import { join, resolve } from 'node:path';
import { copyFile } from '../../../platform/files/copyFile';
import { asErrorMsg } from '../failure';
import { serializeByKey } from '../concurrency';
import { removeQuietly } from './removeQuietly';
import { ensureArchive } from './copyAndMove';
import { flushToDisk } from './flushToDisk';
import { renameAllNoReplace } from './freeNames';
import { resolveFileNames } from './resolveFileNames';
import { isInTempFolder } from './tempFolders';
import { partialPathFor } from './partialPathFor';

type IsOthers = Parameters<typeof resolveFileNames>[2];

interface Copies {
  readonly folder: string;
  /** Paths of the partial files, which get their final names later. */
  readonly parts: readonly string[];
  /**
   * Paths from which the final names are derived, because the partial files have meaningless names. A document and its signature
   * have matching paths here.
   */
  readonly places: readonly string[];
  readonly isOthers?: IsOthers;
}

/** Gives all files their final names, or none of them. */
async function nameAll({ folder, parts, places, isOthers }: Copies): Promise<string[]> {
  for (;;) {
    const paths = (await resolveFileNames(places, folder, isOthers)).map((name) => join(folder, name));
    try {
      await renameAllNoReplace(paths.map((path, index) => [parts[index]!, path]));
      return paths;
    } catch (error) {
      // Another process has just taken one of the names. Try other names.
      if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error;
    }
  }
}

const nameInTurn = serializeByKey(({ folder }: Copies) => resolve(folder), nameAll);

/**
 * Has each of `writers` create a partial file. When all are complete, `sort` returns the paths from which `resolveFileNames`
 * derives their final names. If anything fails, no file remains.
 */
export async function writeAllOrNone(
  folder: string,
  writers: readonly ((part: string) => Promise<unknown>)[],
  sort: (parts: readonly string[]) => Promise<Pick<Copies, 'places' | 'isOthers'>>,
): Promise<string[]> {
  const parts: string[] = [];
  try {
    for (const write of writers) {
      const part = await partialPathFor(join(folder, 'part'));
      parts.push(part);
      await write(part);
      // Flush the copy, because it may soon be the only one: its source may be in a temporary folder.
      if (!isInTempFolder(part)) await flushToDisk(part);
    }
    return await nameInTurn({ folder, parts, ...(await sort(parts)) });
  } catch (cause) {
    await Promise.all(parts.map(removeQuietly));
    throw cause;
  }
}

/**
 * Copies files into a folder, and returns their new paths. A document and its signature get matching names there. No document
 * gets a name for which the folder already contains a signature, or else that signature would seem broken.
 */
export async function copyWithSignatures(
  paths: readonly string[],
  folder: string,
  placeOf: (path: string) => string,
): Promise<string[]> {
  let last = paths[0];
  const copy = (path: string) => (part: string) => copyFile((last = path), part);
  try {
    await ensureArchive(folder);
    const places = paths.map(placeOf);
    const isOthers = (signature: string) => Promise.resolve(!places.includes(signature));
    return await writeAllOrNone(folder, paths.map(copy), () => Promise.resolve({ places, isOthers }));
  } catch (cause) {
    throw asErrorMsg(cause, 'copyTogether', { title: `Не удалось скопировать файл ${last}` });
  }
}
