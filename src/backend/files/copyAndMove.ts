import { mkdir } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { copyFile } from '../../../platform/files/copyFile';
import { DEFAULT_DOCUMENTS_DIR } from '../../constants/paths';
import { asErrorMsg } from '../failure';
import { removeQuietly } from './removeQuietly';
import { flushFolder, flushToDisk } from './flushToDisk';
import { createUnderFreeName, fillNewFile, renameNoReplace } from './freeNames';
import { removeFile } from './removeFile';

const copyTo = (file: string, target: string): Promise<string> =>
  fillNewFile(target, (part) => copyFile(file, part));

/**
 * If `folder` is the Archive and the user has deleted it, creates it again. Errors are ignored, because copying the file will
 * fail and report them.
 */
export async function ensureArchive(folder: string): Promise<void> {
  if (folder === DEFAULT_DOCUMENTS_DIR) await mkdir(folder, { recursive: true, mode: 0o700 }).catch(() => {});
}

/** Copies the file into a folder and returns the new path. If the name is taken, a number is added to it. */
export async function copyFilePromise(file: string, copyDir: string, name = basename(file)): Promise<string> {
  const target = join(copyDir, name);
  await ensureArchive(copyDir);
  try {
    return await copyTo(file, target);
  } catch (cause) {
    throw asErrorMsg(cause, 'copyFilePromise', { title: `Не удалось скопировать файл ${target}` });
  }
}

/**
 * Moves the file into a folder, also on another disk, and returns the new path. If the name is taken, a number is added to it.
 */
export async function moveFilePromise(file: string, copyDir: string, name = basename(file)): Promise<string> {
  const target = join(copyDir, name);
  try {
    return await createUnderFreeName(target, (free) => renameNoReplace(file, free)).catch(
      async (cause: unknown) => {
        if ((cause as NodeJS.ErrnoException).code !== 'EXDEV') throw cause;
        const copy = await copyTo(file, target);
        try {
          await flushToDisk(copy);
          await flushFolder(copyDir);
          await removeFile(file);
        } catch (failed) {
          await removeQuietly(copy);
          throw failed;
        }
        return copy;
      },
    );
  } catch (cause) {
    throw asErrorMsg(cause, 'moveFilePromise', { title: `Не удалось скопировать файл ${target}` });
  }
}
