import { constants, copyFile, rename, rm } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { asErrorMsg } from '../failure';
import { createUnderFreeName, reserveFile } from './freeNames';

/** Copies the file into a folder, under the first free name; gives the path written. */
export async function copyFilePromise(file: string, copyDir: string): Promise<string> {
  const target = join(copyDir, basename(file));
  try {
    return await createUnderFreeName(target, (free) => copyFile(file, free, constants.COPYFILE_EXCL));
  } catch (cause) {
    throw asErrorMsg(cause, 'copyFilePromise', { title: `Не удалось скопировать файл ${target}` });
  }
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
