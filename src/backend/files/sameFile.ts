import { readFile, stat } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { FileInfo } from '../../types/fileInfo';
import { isFileExists } from './exists';
import { beforeAllExtensions } from './freeNames';
import { getFileInfo } from './getFileInfo';

export async function holdSame(file: string, other: string): Promise<boolean> {
  const [{ size }, there] = await Promise.all([stat(file), stat(other)]);
  if (size !== there.size) return false;
  const [given, stored] = await Promise.all([readFile(file), readFile(other)]);
  return given.equals(stored);
}

/** The file of the same name in `dirPath`, or of that name with a number, when it holds the same bytes. */
export async function isFileExistsAndSame(filePath: string, dirPath: string): Promise<FileInfo | undefined> {
  for (let number = 0; ; number++) {
    const place = join(dirPath, beforeAllExtensions(basename(filePath), number));
    if (!(await isFileExists(place))) return undefined;
    if (await holdSame(filePath, place)) return getFileInfo(place);
  }
}
