import { constants, copyFile, rename, rm } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { asErrorMsg } from '../failure';
import {
  beforeAllExtensions,
  createUnderFreeName,
  freeCounter,
  reserveFile,
  withoutExtensions,
} from './freeNames';

/** Copies the file into a folder, under the first free name from this counter on; gives the path written. */
export async function copyFilePromise(file: string, copyDir: string, counter = 0): Promise<string> {
  const target = beforeAllExtensions(join(copyDir, basename(file)), counter);
  try {
    return await createUnderFreeName(target, (free) => copyFile(file, free, constants.COPYFILE_EXCL));
  } catch (cause) {
    throw asErrorMsg(cause, 'copyFilePromise', { title: `Не удалось скопировать файл ${target}` });
  }
}

/**
 * The counters for copies of these files in a folder. Those whose names differ in their extensions alone share one: a
 * detached signature is checked against the document of its name.
 */
export async function sharedCounters(
  files: readonly string[],
  copyDir: string,
): Promise<(file: string) => number | undefined> {
  const stemOf = (file: string) => withoutExtensions(basename(file));
  const related = new Map<string, string[]>();
  for (const file of files) {
    const targets = related.get(stemOf(file)) ?? [];
    related.set(stemOf(file), targets);
    targets.push(join(copyDir, basename(file)));
  }
  const counters = new Map<string, number>();
  for (const [stem, targets] of related) counters.set(stem, await freeCounter(targets));
  return (file) => counters.get(stemOf(file));
}

/** Moves the file into a folder, under the first free name, also to another disk; gives the new path. */
export async function moveFilePromise(file: string, copyDir: string): Promise<string> {
  const target = join(copyDir, basename(file));
  try {
    const free = await reserveFile(target);
    try {
      await moveOnto(file, free);
    } catch (cause) {
      await rm(free, { force: true });
      throw cause;
    }
    return free;
  } catch (cause) {
    throw asErrorMsg(cause, 'moveFilePromise', { title: `Не удалось скопировать файл ${target}` });
  }
}

async function moveOnto(file: string, target: string): Promise<void> {
  try {
    await rename(file, target);
  } catch (cause) {
    if ((cause as NodeJS.ErrnoException).code !== 'EXDEV') throw cause;
    await copyFile(file, target);
    await rm(file);
  }
}
