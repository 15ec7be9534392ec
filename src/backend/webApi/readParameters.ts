import { constants } from 'node:fs';
import { open } from 'node:fs/promises';
import { isOnThisComputer, localPath } from './localPath';
import type { CommandAddress } from './parseCommandUrl';

/** Enough for any parameters, because they contain the paths of files and not their content. */
const MAX_BYTES = 16 * 1024 * 1024;

/**
 * Adds the parameters of a local call that are in a file. Any web page can open such a link, before the user has allowed
 * anything: only regular local files up to `MAX_BYTES` are read, and their content never leaves the program.
 */
export async function readParameters({ paramsFile, ...address }: CommandAddress) {
  if (!paramsFile) return address;
  const path = localPath(paramsFile);
  if (!isOnThisComputer(path)) throw new Error(`Not a local file:${paramsFile}`);
  const paramsJson = await readPlainFile(path);
  if (!paramsJson) throw new Error(`Error while reading parameters JSON from file:${paramsFile}`);
  const { id } = JSON.parse(paramsJson) as { readonly id?: unknown };
  return { ...address, paramsJson, id: String(id ?? '') };
}

async function readPlainFile(path: string): Promise<string> {
  // Without `O_NONBLOCK`, opening a named pipe would wait for a writer.
  const file = await open(path, constants.O_RDONLY | (constants.O_NONBLOCK ?? 0));
  try {
    const stat = await file.stat();
    if (!stat.isFile()) throw new Error(`Not a file:${path}`);
    if (stat.size > MAX_BYTES) throw new Error(`File is too large:${path}`);
    // `TextDecoder` also removes a byte order mark.
    return new TextDecoder().decode(await file.readFile());
  } finally {
    await file.close();
  }
}
