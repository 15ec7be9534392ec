import { createHash } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { stat } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { FileInfo } from '../../types/fileInfo';
import { isFileExists } from './exists';
import { beforeAllExtensions } from './freeNames';
import { getFileInfo } from './getFileInfo';

export async function haveSameContent(file: string, other: string): Promise<boolean> {
  const [{ size }, there] = await Promise.all([stat(file), stat(other)]);
  if (size !== there.size) return false;
  const [given, stored] = await Promise.all([digestOf(file), digestOf(other)]);
  return given === stored;
}

/** Reads the file in chunks, because it may be larger than the memory. */
async function digestOf(file: string): Promise<string> {
  const hash = createHash('sha256');
  for await (const piece of createReadStream(file)) hash.update(piece as Buffer);
  return hash.digest('hex');
}

/** Looks in `dirPath` for a file with the same content and the same name, with or without an added number. */
export async function isFileExistsAndSame(filePath: string, dirPath: string): Promise<FileInfo | undefined> {
  for (let number = 0; ; number++) {
    const place = join(dirPath, beforeAllExtensions(basename(filePath), number));
    if (!(await isFileExists(place))) return undefined;
    if (await haveSameContent(filePath, place)) return getFileInfo(place);
  }
}
