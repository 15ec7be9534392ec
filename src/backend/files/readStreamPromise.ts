import { readFile } from 'node:fs/promises';
import { asErrorMsg } from '../failure';

/** All bytes of a file that the user chose. */
export async function readStreamPromise(filePath: string): Promise<Buffer> {
  try {
    return await readFile(filePath);
  } catch (cause) {
    throw asErrorMsg(cause, 'readableStreamPromise', {
      title: `Не удалось открыть файл ${filePath}`,
      service: 'Документы',
      operation: 'Загрузка файла',
    });
  }
}
