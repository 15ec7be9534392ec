import { stat } from 'node:fs/promises';
import { basename, dirname, extname } from 'node:path';
import { asErrorMsg } from '../failure';
import type { FileInfo } from '../../types/fileInfo';
import { isPassing } from './tempFolders';

export async function getFileInfo(path: string): Promise<FileInfo> {
  try {
    const { size, mtime, atime, ctime, birthtime } = await stat(path);
    return {
      path,
      size,
      name: basename(path),
      dirname: dirname(path),
      extname: extname(path),
      mtime,
      atime,
      ctime,
      birthtime,
      ...(isPassing(path) && { fromTmpDir: true }),
    };
  } catch (cause) {
    throw asErrorMsg(cause, 'getFileInfo', { title: `Не удалось получить свойства файла: ${path}` });
  }
}
