import { readdir } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { isAbandoned, unfinishedFile } from '../../../platform/crypto/cms/unfinishedFile';
import { removeQuietly } from './removeQuietly';

export { isUnfinished } from '../../../platform/crypto/cms/unfinishedFile';

const cleaned = new Map<string, Promise<void>>();

/** Where a file grows that is to stand at the path later. */
export async function partialPathFor(path: string): Promise<string> {
  const folder = dirname(path);
  if (!cleaned.has(folder)) cleaned.set(folder, removeLeftovers(folder));
  await cleaned.get(folder);
  return unfinishedFile(path);
}

/** What processes have left in a folder that were killed: nobody would see it there, and it may be large. */
async function removeLeftovers(folder: string): Promise<void> {
  const names = await readdir(folder).catch(() => []);
  await Promise.all(names.filter(isAbandoned).map((name) => removeQuietly(join(folder, name))));
}
