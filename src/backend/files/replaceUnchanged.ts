import { chmod, chown, realpath, stat } from 'node:fs/promises';
import { renameFile } from '../../../platform/files/renameFile';
import type { FileFacts } from '../../types/fileInfo';
import { removeQuietly } from './removeQuietly';
import { expectUnchanged } from './expectUnchanged';
import { flushToDisk } from './flushToDisk';
import { partialPathFor } from './partialPathFor';

/**
 * Has `write` create a new version of a file, which then replaces the old one. Throws if another program has changed the file
 * since `noted`, or else its changes would be lost.
 */
export async function replaceUnchanged(
  noted: FileFacts,
  write: (part: string) => Promise<unknown>,
  message?: string,
): Promise<void> {
  // If the path is a link, replace its target, not the link.
  const file = await realpath(noted.path);
  const part = await partialPathFor(file);
  try {
    await write(part);
    await flushToDisk(part);
    const { mode, gid } = await stat(file);
    // Keep the group of the file, so that colleagues in this group can still read and sign it.
    if ((await stat(part)).gid !== gid) await chown(part, -1, gid).catch(() => {});
    // Only change the mode if it differs. On some network drives all files belong to one owner, and `chmod` fails.
    if ((await stat(part)).mode !== mode) await chmod(part, mode);
    await expectUnchanged(noted, message);
    await renameFile(part, file);
  } catch (error) {
    await removeQuietly(part);
    throw error;
  }
}
