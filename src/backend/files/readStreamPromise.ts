import { readFile } from 'node:fs/promises';
import { errorRecord } from '../../shared/errorRecord';

/** All bytes of a file that the user chose. */
export async function readStreamPromise(filePath: string): Promise<Buffer> {
  try {
    return await readFile(filePath);
  } catch (cause) {
    throw errorRecord({
      title: `Не удалось открыть файл ${filePath}`,
      where: 'readableStreamPromise',
      cause,
      service: 'Документы',
      operation: 'Загрузка файла',
    });
  }
}
