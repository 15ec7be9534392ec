/*
 * Builds a plain record of a file's name, size and times from its path and `stat` result, and
 * turns a failed `stat` into an error message with the path.
 */
import type { Stats } from 'node:fs';
import { stat } from 'node:fs/promises';
import { basename, dirname, extname } from 'node:path';
import { asErrorMsg } from '../failure';
import type { FileInfo } from '../../types/fileInfo';
import { isInTempFolder } from './tempFolders';

/**
 * Only the last extension counts: "a.pdf.sig" gives ".sig". Outside temporary folders `fromTmpDir`
 * is absent, not false.
 */
export const fileInfoOf = (path: string, { size, mtime, atime, ctime, birthtime }: Stats): FileInfo => ({
  path,
  size,
  name: basename(path),
  dirname: dirname(path),
  extname: extname(path),
  mtime,
  atime,
  ctime,
  birthtime,
  ...(isInTempFolder(path) && { fromTmpDir: true }),
});

export async function getFileInfo(path: string): Promise<FileInfo> {
  try {
    return fileInfoOf(path, await stat(path));
  } catch (cause) {
    throw asErrorMsg(cause, 'getFileInfo', { title: `Не удалось получить свойства файла: ${path}` });
  }
}
