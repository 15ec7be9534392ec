/*
 * Loads a file into memory in one piece and turns a failed read into an error message that names
 * the path.
 */
import { readFile } from 'node:fs/promises';
import { SECTION } from '../../constants/sections';
import { asErrorMsg } from '../failure';

/** Reads a whole file that the user chose. */
export async function readStreamPromise(filePath: string): Promise<Buffer> {
  try {
    // Without `await`, a rejected read would bypass the `catch` below.
    return await readFile(filePath);
  } catch (cause) {
    throw asErrorMsg(cause, 'readableStreamPromise', {
      title: `Не удалось открыть файл ${filePath}`,
      service: SECTION.documents,
      operation: 'Загрузка файла',
    });
  }
}
