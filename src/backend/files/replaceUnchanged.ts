import { chmod, chown, realpath, stat } from 'node:fs/promises';
import { renameFile } from '../../../platform/files/renameFile';
import type { FileFacts } from '../../types/fileInfo';
import { removeQuietly } from './removeQuietly';
import { expectUnchanged } from './expectUnchanged';
import { flushToDisk } from './flushToDisk';
import { partialPathFor } from './partialPathFor';

/**
 * Has `write` make a file anew, which takes the place of the old one. Not when that is no longer what was noted of it before it was
 * read: what other programs have written into it meanwhile would be lost.
 */
export async function replaceUnchanged(
  noted: FileFacts,
  write: (part: string) => Promise<unknown>,
  message?: string,
): Promise<void> {
  // What a link leads to is replaced, not the link.
  const file = await realpath(noted.path);
  const part = await partialPathFor(file);
  try {
    await write(part);
    await flushToDisk(part);
    const { mode, gid } = await stat(file);
    // A colleague whose file it was may read and sign it as one of its group.
    if ((await stat(part)).gid !== gid) await chown(part, -1, gid).catch(() => {});
    // A shared drive may give all its files to one owner: nobody else may set their mode, and all have the same.
    if ((await stat(part)).mode !== mode) await chmod(part, mode);
    await expectUnchanged(noted, message);
    await renameFile(part, file);
  } catch (error) {
    await removeQuietly(part);
    throw error;
  }
}
