import { link, open, readdir, writeFile } from 'node:fs/promises';
import { basename, dirname, extname, join } from 'node:path';
import { renameFile } from '../../../platform/files/renameFile';
import { asErrorMsg } from '../failure';
import { removeQuietly } from './removeQuietly';
import { hasSignatureBeside, isTaken } from './exists';
import { flushToDisk } from './flushToDisk';
import { removeFile } from './removeFile';
import { isInTempFolder } from './tempFolders';
import { isUnfinished, partialPathFor } from './partialPathFor';

/** Gives the path its n-th name; 0 is the path itself. */
export type Naming = (path: string, count: number) => string;

/** The end of "Акт от 31.12.2026", "Петров И.И" or "Приказ № 7. О премии": with a number inside, such a name would tell something else. */
const NO_EXTENSION = /\s|^\.(\d{1,2}|\d{4}|[А-ЯЁ])?$|^$/;
/** Some browsers put it behind everything: ".sig (1)" still is an extension. There may be several. */
const LAST_COUNTERS = /( ?\(\d+\))+$/;

export function withoutExtensions(path: string): string {
  let stem = path;
  while (!NO_EXTENSION.test(extname(stem).replace(LAST_COUNTERS, '')))
    stem = stem.slice(0, -extname(stem).length);
  return stem;
}

/** "договор.pdf.sig" becomes "договор(1).pdf.sig". */
export const beforeAllExtensions: Naming = (path, count) => {
  const stem = withoutExtensions(path);
  return count === 0 ? path : `${stem}(${count})${path.slice(stem.length)}`;
};

/**
 * The other way round, also for the counters of browsers: "договор.pdf (1).sig" and "договор.pdf.sig (1)" become
 * "договор.pdf.sig". Nothing for a name without a counter; of several one is left out in each.
 */
export const withoutCounter = (path: string): string[] =>
  [...basename(path).matchAll(/ ?\(\d+\)(?=\.|$)/g)].map(({ 0: counter, index, input }) =>
    join(dirname(path), input.slice(0, index) + input.slice(index + counter.length)),
  );

/** "12-4711.0815.eml" becomes "12-4711.0815 (1).eml": for names that hold dots of their own. */
export const beforeLastExtension: Naming = (path, count) => {
  const extension = extname(path);
  return count === 0 ? path : `${path.slice(0, path.length - extension.length)} (${count})${extension}`;
};

/** Reading the folder costs more than these, and far less than a try for each of a thousand files of one name. */
const FEW_TRIES = 10;

/** The last numbers that were given where more files have one name: the next file is not to try them all again. */
const lastNumbers = new Map<string, number>();

export function noteNumber(path: string, count: number, naming = beforeAllExtensions): void {
  if (count >= FEW_TRIES) lastNumbers.set(naming(path, 1), count);
}

/** Where to begin to look for a free number. */
export async function firstToTry(path: string, naming = beforeAllExtensions): Promise<number> {
  const last = lastNumbers.get(naming(path, 1));
  return last !== undefined && (await isTaken(naming(path, last))) ? last + 1 : 0;
}

/**
 * Creates something under the first free name, also when other processes look for one at the same moment.
 * `create` must refuse a taken name with EEXIST; everything that writes a new file goes through here.
 */
export async function createUnderFreeName(
  path: string,
  create: (free: string) => Promise<unknown>,
  naming: Naming = beforeAllExtensions,
): Promise<string> {
  let taken = new Set<string>();
  let tries = 0;
  for (let count = 0; ; count++) {
    // Only behind the name itself: that may have become free, and what belongs beside the file counts on it.
    if (count === 1) count = Math.max(1, await firstToTry(path, naming));
    const free = naming(path, count);
    if (taken.has(basename(free))) continue;
    try {
      await create(free);
      noteNumber(path, count, naming);
      return free;
    } catch (cause) {
      if ((cause as NodeJS.ErrnoException).code !== 'EEXIST') throw cause;
      if (++tries === FEW_TRIES) taken = new Set(await readdir(dirname(free)));
    }
  }
}

/** Gives a complete file its name. Refuses a taken one with EEXIST, where a mere rename would replace what is there. */
export async function giveName(file: string, name: string): Promise<void> {
  try {
    await link(file, name);
  } catch (cause) {
    if ((cause as NodeJS.ErrnoException).code === 'EEXIST') throw cause;
    // Memory sticks and some network folders know only one name for a file.
    await (await open(name, 'wx')).close();
    try {
      await renameFile(file, name);
    } catch (failed) {
      await removeQuietly(name);
      throw failed;
    }
    return;
  }
  try {
    await removeFile(file);
  } catch (cause) {
    // The work is done, and what is left of it is cleaned up later. A file that is moved must not stand in both places.
    if (isUnfinished(basename(file))) return;
    await removeQuietly(name);
    throw cause;
  }
}

/** Gives several complete files their names in turn: all of them, or none. */
export async function giveNames(
  files: readonly (readonly [file: string, name: string])[],
  give = giveName,
): Promise<void> {
  const named: (typeof files)[number][] = [];
  try {
    for (const [file, name] of files) {
      await give(file, name);
      named.unshift([file, name]);
    }
  } catch (cause) {
    for (const [file, name] of named) await renameFile(name, file);
    throw cause;
  }
}

/** `giveName` for a document that nobody has signed yet: beside the signature of another one it would seem changed. */
export async function giveUnsignedName(file: string, name: string): Promise<void> {
  if (await hasSignatureBeside(name)) {
    throw Object.assign(new Error('The name belongs to another document'), { code: 'EEXIST' });
  }
  await giveName(file, name);
}

/**
 * Has `write` make a file that gets the first free name once it is complete; gives that path. Neither a failure, the end of the
 * process nor a power cut leaves half a file under the name.
 */
export async function fillNewFile(
  path: string,
  write: (unfinished: string) => Promise<unknown>,
  naming?: Naming,
  give = giveName,
): Promise<string> {
  const part = await partialPathFor(path);
  try {
    await write(part);
    if (!isInTempFolder(path)) await flushToDisk(part);
    return await createUnderFreeName(path, (free) => give(part, free), naming);
  } catch (cause) {
    await removeQuietly(part);
    throw cause;
  }
}

/** The same for what is encrypted, packed or stamped here. */
export const fillUnsignedFile = (
  path: string,
  write: (unfinished: string) => Promise<unknown>,
): Promise<string> => fillNewFile(path, write, undefined, giveUnsignedName);

/** The same for a content that is at hand. */
export const writeNewFile = (path: string, content: string | Uint8Array, naming?: Naming): Promise<string> =>
  fillNewFile(path, (part) => writeFile(part, content, { flag: 'wx' }), naming);

async function firstFree(path: string, naming: Naming): Promise<string> {
  for (let count = 0; ; count++) {
    const free = naming(path, count);
    if (!(await isTaken(free))) return free;
  }
}

/** The first free path. Another process may take it before you write: prefer `writeNewFile` or `fillNewFile`. */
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
