import { constants } from 'node:fs';
import { open } from 'node:fs/promises';
import { isOnThisComputer, localPath } from './localPath';
import type { CommandAddress } from './parseCommandUrl';

/** Files are named in the parameters, not contained. */
const MAX_BYTES = 16 * 1024 * 1024;

/**
 * Adds what a local call's file says. Any web page can open such an address, and nobody has agreed yet: only a plain file
 * of a reasonable size is read, and nothing of it leaves the program.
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
  // Opening a pipe would else wait for somebody to write into it.
  const file = await open(path, constants.O_RDONLY | (constants.O_NONBLOCK ?? 0));
  try {
    const stat = await file.stat();
    if (!stat.isFile()) throw new Error(`Not a file:${path}`);
    if (stat.size > MAX_BYTES) throw new Error(`File is too large:${path}`);
    // Editors and scripts may write a mark before the text that says how it is encoded.
    return new TextDecoder().decode(await file.readFile());
  } finally {
    await file.close();
  }
}
