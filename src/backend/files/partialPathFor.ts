import { readdir } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { isAbandoned, partialFilePath } from '../../../platform/crypto/cms/partialFilePath';
import { removeQuietly } from './removeQuietly';

export { isUnfinished } from '../../../platform/crypto/cms/partialFilePath';

const cleaned = new Map<string, Promise<void>>();

/**
 * Returns the path of a partial file, which is renamed to `path` when it is complete. The first call for a folder also deletes
 * the partial files that killed processes have left there.
 */
export async function partialPathFor(path: string): Promise<string> {
  const folder = dirname(path);
  if (!cleaned.has(folder)) cleaned.set(folder, removeLeftovers(folder));
  await cleaned.get(folder);
  return partialFilePath(path);
}

/** Deletes partial files of killed processes. They are hidden, and may be large. */
async function removeLeftovers(folder: string): Promise<void> {
  const names = await readdir(folder).catch(() => []);
  await Promise.all(names.filter(isAbandoned).map((name) => removeQuietly(join(folder, name))));
}
