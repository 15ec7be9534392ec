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

/** Returns the path with a number added to its name. If `count` is 0, returns the path unchanged. */
export type Naming = (path: string, count: number) => string;

/**
 * Endings that are no extensions, as in "Акт от 31.12.2026", "Петров И.И" or "Приказ № 7. О премии". A number inserted before
 * them would change the meaning of the name.
 */
const NO_EXTENSION = /\s|^\.(\d{1,2}|\d{4}|[А-ЯЁ])?$|^$/;
/** Some browsers add numbers at the very end: ".sig (1)" is still an extension. There may be several numbers. */
const LAST_COUNTERS = /( ?\(\d+\))+$/;

export function withoutExtensions(path: string): string {
  let stem = path;
  while (!NO_EXTENSION.test(extname(stem).replace(LAST_COUNTERS, '')))
    stem = stem.slice(0, -extname(stem).length);
  return stem;
}

/** Moves the number that a browser has added at the end: "договор.pdf (1)" becomes "договор (1).pdf". */
export function moveCounterBeforeExtensions(name: string): string {
  const [counter] = LAST_COUNTERS.exec(name) ?? [''];
  const own = name.slice(0, name.length - counter.length);
  const stem = withoutExtensions(own);
  return stem + counter + own.slice(stem.length);
}

/** "договор.pdf.sig" becomes "договор(1).pdf.sig". */
export const beforeAllExtensions: Naming = (path, count) => {
  const stem = withoutExtensions(path);
  return count === 0 ? path : `${stem}(${count})${path.slice(stem.length)}`;
};

/**
 * Removes the number that this program or a browser has added: "договор.pdf (1).sig" and "договор.pdf.sig (1)" become
 * "договор.pdf.sig". Returns one path for each number in the name, with only that number removed.
 */
export const withoutCounter = (path: string): string[] =>
  [...basename(path).matchAll(/ ?\(\d+\)(?=\.|$)/g)].map(({ 0: counter, index, input }) =>
    join(dirname(path), input.slice(0, index) + input.slice(index + counter.length)),
  );

/** "12-4711.0815.eml" becomes "12-4711.0815 (1).eml". For names that contain other dots. */
export const beforeLastExtension: Naming = (path, count) => {
  const extension = extname(path);
  return count === 0 ? path : `${path.slice(0, path.length - extension.length)} (${count})${extension}`;
};

/** After so many taken names, reading the whole folder is faster than trying each number. */
const FEW_TRIES = 10;

/** The last number used for each name that many files have, so that the next file does not try all numbers again. */
const lastNumbers = new Map<string, number>();

export function noteNumber(path: string, count: number, naming = beforeAllExtensions): void {
  if (count >= FEW_TRIES) lastNumbers.set(naming(path, 1), count);
}

/**
 * Returns the first number to try for a free name: 0 (no number), or the one after the last number used, if that is still taken.
 */
export async function firstToTry(path: string, naming = beforeAllExtensions): Promise<number> {
  const last = lastNumbers.get(naming(path, 1));
  return last !== undefined && (await isTaken(naming(path, last))) ? last + 1 : 0;
}

/**
 * Calls `create` with one name after another until it succeeds, and returns that path. `create` must throw EEXIST if the name is
 * taken, because the names are not checked before. Use this function for new files, so that none is overwritten.
 */
export async function createUnderFreeName(
  path: string,
  create: (free: string) => Promise<unknown>,
  naming: Naming = beforeAllExtensions,
): Promise<string> {
  let taken = new Set<string>();
  let tries = 0;
  for (let count = 0; ; count++) {
    // Always try the name without a number first. It may be free again, and a signature finds its document by the name.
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

/** Renames a complete file. Throws EEXIST if the name is taken, whereas `rename` would replace the existing file. */
export async function renameNoReplace(file: string, name: string): Promise<void> {
  try {
    await link(file, name);
  } catch (cause) {
    if ((cause as NodeJS.ErrnoException).code === 'EEXIST') throw cause;
    // Memory sticks and some network folders have no hard links. There, an empty file reserves the name.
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
    // A leftover partial file does no harm and is deleted later. Any other file is being moved and must not remain in both
    // places, so the new one is removed.
    if (isUnfinished(basename(file))) return;
    await removeQuietly(name);
    throw cause;
  }
}

/** Renames several complete files, or none of them. */
export async function renameAllNoReplace(
  files: readonly (readonly [file: string, name: string])[],
  give = renameNoReplace,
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

/**
 * Like `renameNoReplace`, for a document without a signature. Also throws EEXIST if the folder contains a signature for a
 * document of that name, because that signature would then seem broken.
 */
export async function renameUnsignedNoReplace(file: string, name: string): Promise<void> {
  if (await hasSignatureBeside(name)) {
    throw Object.assign(new Error('The name belongs to another document'), { code: 'EEXIST' });
  }
  await renameNoReplace(file, name);
}

/**
 * Has `write` create a partial file, renames it to the first free name when it is complete, and returns that path. So a failure,
 * a crash or a power cut never leaves an incomplete file under the name.
 */
export async function fillNewFile(
  path: string,
  write: (unfinished: string) => Promise<unknown>,
  naming?: Naming,
  give = renameNoReplace,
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

/**
 * Like `fillNewFile`, for files that have no signature yet, such as encrypted, packed or stamped ones. Skips names for which the
 * folder already contains a signature.
 */
export const fillUnsignedFile = (
  path: string,
  write: (unfinished: string) => Promise<unknown>,
): Promise<string> => fillNewFile(path, write, undefined, renameUnsignedNoReplace);

/** Like `fillNewFile`, for content in memory. */
export const writeNewFile = (path: string, content: string | Uint8Array, naming?: Naming): Promise<string> =>
  fillNewFile(path, (part) => writeFile(part, content, { flag: 'wx' }), naming);

async function firstFree(path: string, naming: Naming): Promise<string> {
  for (let count = 0; ; count++) {
    const free = naming(path, count);
    if (!(await isTaken(free))) return free;
  }
}

/** Returns the first free path. Another process may take it before you write: prefer `writeNewFile` or `fillNewFile`. */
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
