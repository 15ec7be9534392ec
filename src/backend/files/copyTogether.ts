import { copyFile, rename } from 'node:fs/promises';
import { basename, join, resolve } from 'node:path';
import { asErrorMsg } from '../failure';
import { inTurn } from '../sideBySide';
import { discard } from './discard';
import { ensureArchive } from './copyAndMove';
import { giveName } from './freeNames';
import { namesTogether } from './namesTogether';
import { unfinished } from './unfinished';

interface Copies {
  readonly folder: string;
  /** Where the copies lie until they have their names. */
  readonly parts: readonly string[];
  /** Which files belong together is told by the places that they have elsewhere. */
  readonly places: readonly string[];
}

/** Gives all of them their names, or none. */
async function nameAll({ folder, parts, places }: Copies): Promise<string[]> {
  for (;;) {
    const paths = (await namesTogether(places, folder)).map((name) => join(folder, name));
    let named = 0;
    try {
      for (const path of paths) {
        await giveName(parts[named]!, path);
        named++;
      }
      return paths;
    } catch (error) {
      while (named-- > 0) await rename(paths[named]!, parts[named]!);
      // Another process has taken one of the names meanwhile.
      if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error;
    }
  }
}

const nameInTurn = inTurn(({ folder }: Copies) => resolve(folder), nameAll);

/**
 * Copies a document and its signature into a folder; gives their paths there. They stay a pair, also when others copy their own at
 * the same moment: a signature beside the document of another one would seem broken.
 */
export async function copyTogether(
  paths: readonly string[],
  folder: string,
  placeOf: (path: string) => string,
): Promise<string[]> {
  const parts: string[] = [];
  try {
    await ensureArchive(folder);
    for (const path of paths) {
      const part = await unfinished(join(folder, basename(path)));
      parts.push(part);
      await copyFile(path, part);
    }
    return await nameInTurn({ folder, parts, places: paths.map(placeOf) });
  } catch (cause) {
    await Promise.all(parts.map(discard));
    const title = `Не удалось скопировать файл ${paths[Math.max(parts.length - 1, 0)]}`;
    throw asErrorMsg(cause, 'copyTogether', { title });
  }
}
