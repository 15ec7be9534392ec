import { chmod, realpath, stat } from 'node:fs/promises';
import { renameFile } from '../../../platform/files/renameFile';
import type { FileFacts } from '../../types/fileInfo';
import { discard } from './discard';
import { expectUnchanged } from './expectUnchanged';
import { flushToDisk } from './flushToDisk';
import { unfinished } from './unfinished';

const modeOf = async (path: string): Promise<number> => (await stat(path)).mode;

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
  const part = await unfinished(file);
  try {
    await write(part);
    await flushToDisk(part);
    const mode = await modeOf(file);
    // A shared drive may give all its files to one owner: nobody else may set their mode, and all have the same.
    if ((await modeOf(part)) !== mode) await chmod(part, mode);
    await expectUnchanged(noted, message);
    await renameFile(part, file);
  } catch (error) {
    await discard(part);
    throw error;
  }
}
