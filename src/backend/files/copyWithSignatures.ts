import { join, resolve } from 'node:path';
import { copyFile } from '../../../platform/files/copyFile';
import { asErrorMsg } from '../failure';
import { serializeByKey } from '../concurrency';
import { removeQuietly } from './removeQuietly';
import { ensureArchive } from './copyAndMove';
import { flushToDisk } from './flushToDisk';
import { giveNames } from './freeNames';
import { resolveFileNames } from './resolveFileNames';
import { isInTempFolder } from './tempFolders';
import { partialPathFor } from './partialPathFor';

type IsOthers = Parameters<typeof resolveFileNames>[2];

interface Copies {
  readonly folder: string;
  /** Where the copies lie until they have their names. */
  readonly parts: readonly string[];
  /** Which files belong together is told by the places that they have elsewhere. */
  readonly places: readonly string[];
  readonly isOthers?: IsOthers;
}

/** Gives all of them their names, or none. */
async function nameAll({ folder, parts, places, isOthers }: Copies): Promise<string[]> {
  for (;;) {
    const paths = (await resolveFileNames(places, folder, isOthers)).map((name) => join(folder, name));
    try {
      await giveNames(paths.map((path, index) => [parts[index]!, path]));
      return paths;
    } catch (error) {
      // Another process has taken one of the names meanwhile.
      if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error;
    }
  }
}

const nameInTurn = serializeByKey(({ folder }: Copies) => resolve(folder), nameAll);

/**
 * Has each of `writers` make a file, and gives them their names when all are whole, as `resolveFileNames` chooses them by what `sort`
 * tells of the finished files. A failure leaves none of them.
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
      // What was signed in a folder that will go lies nowhere else.
      if (!isInTempFolder(part)) await flushToDisk(part);
    }
    return await nameInTurn({ folder, parts, ...(await sort(parts)) });
  } catch (cause) {
    await Promise.all(parts.map(removeQuietly));
    throw cause;
  }
}

/**
 * Copies what was just made, or a document and its signature, into a folder; gives their paths there. They stay a pair, also when others
 * copy their own at the same moment, and come to lie beside no signature that is there: with the document of another one it would seem
 * broken.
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
