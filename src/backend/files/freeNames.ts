import { lstat, open, rm } from 'node:fs/promises';
import { basename, extname, join } from 'node:path';
import { asErrorMsg } from '../failure';

/** Gives the path its n-th name; 0 is the path itself. */
export type Naming = (path: string, count: number) => string;

export function withoutExtensions(path: string): string {
  let stem = path;
  while (extname(stem) !== '') stem = stem.slice(0, -extname(stem).length);
  return stem;
}

/** "договор.pdf.sig" becomes "договор(1).pdf.sig". */
export const beforeAllExtensions: Naming = (path, count) => {
  const stem = withoutExtensions(path);
  return count === 0 ? path : `${stem}(${count})${path.slice(stem.length)}`;
};

/** The other way round; undefined for a name without a counter. */
export function withoutCounter(path: string): string | undefined {
  const stem = withoutExtensions(path);
  const bare = stem.replace(/\(\d+\)$/, '');
  return bare === stem ? undefined : bare + path.slice(stem.length);
}

/** "12-4711.0815.eml" becomes "12-4711.0815 (1).eml": for names that hold dots of their own. */
export const beforeLastExtension: Naming = (path, count) => {
  const extension = extname(path);
  return count === 0 ? path : `${path.slice(0, path.length - extension.length)} (${count})${extension}`;
};

/**
 * Creates something under the first free name, also when other processes look for one at the same moment.
 * `create` must refuse a taken name with EEXIST; everything that writes a new file goes through here.
 */
export async function createUnderFreeName(
  path: string,
  create: (free: string) => Promise<unknown>,
  naming: Naming = beforeAllExtensions,
): Promise<string> {
  for (let count = 0; ; count++) {
    const free = naming(path, count);
    try {
      await create(free);
      return free;
    } catch (cause) {
      if ((cause as NodeJS.ErrnoException).code !== 'EEXIST') throw cause;
    }
  }
}

/** Writes a new file, whole or not at all; gives the path that it got. */
export function writeNewFile(path: string, content: string | Uint8Array, naming?: Naming): Promise<string> {
  return createUnderFreeName(
    path,
    async (free) => {
      const file = await open(free, 'wx');
      try {
        await file.writeFile(content);
        await file.close();
      } catch (cause) {
        await file.close().catch(() => {});
        await rm(free, { force: true });
        throw cause;
      }
    },
    naming,
  );
}

/** Takes a free name by an empty file, for writers that open the path themselves. Remove it when they fail. */
export const reserveFile = (path: string, naming?: Naming): Promise<string> => writeNewFile(path, '', naming);

/** Has `write` fill a file of the first free name; gives the name. A failure leaves nothing behind. */
export async function fillNewFile(
  path: string,
  write: (free: string) => Promise<unknown>,
  naming?: Naming,
): Promise<string> {
  const free = await reserveFile(path, naming);
  try {
    await write(free);
    return free;
  } catch (cause) {
    await rm(free, { force: true });
    throw cause;
  }
}

const isTaken = (path: string): Promise<boolean> =>
  lstat(path).then(
    () => true,
    () => false,
  );

/** The first counter under which all these names are free. */
export async function freeCounter(paths: readonly string[], naming = beforeAllExtensions): Promise<number> {
  for (let count = 0; ; count++) {
    const taken = await Promise.all(paths.map((path) => isTaken(naming(path, count))));
    if (!taken.includes(true)) return count;
  }
}

const firstFree = async (path: string, naming: Naming): Promise<string> =>
  naming(path, await freeCounter([path], naming));

/** The first free path. Another process may take it before you write: prefer `writeNewFile` or `reserveFile`. */
export async function addIndexIfFileExists(savePath: string): Promise<string> {
  try {
    return await firstFree(savePath, beforeAllExtensions);
  } catch (cause) {
    throw asErrorMsg(cause, 'addIndexIfFileExists', {
      title: `Не удалось обработать файл ${String(savePath)}`,
    });
  }
}

export async function addIndexForFileAtPath(
  fileName: string,
  folderPath: string,
  returnOnlyFileName = false,
): Promise<string> {
  const free = await firstFree(join(folderPath, fileName), beforeLastExtension);
  return returnOnlyFileName ? basename(free) : free;
}
