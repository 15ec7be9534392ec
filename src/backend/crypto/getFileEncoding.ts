import { open } from 'node:fs/promises';
import { basename } from 'node:path';
import { asErrorMsg } from '../failure';
import { statIfExists } from '../files/expectUnchanged';

export type FileEncoding = 'DER' | 'PEM';

/** A marker line begins with "--", the Base64 text of a DER structure with "MI". */
const PEM_STARTS = ['--', 'MI'];

/** The `DataFormat` by name in which a signature, an encrypted file, a certificate or a list is to be read. */
export async function getFileEncoding(path: string): Promise<FileEncoding> {
  try {
    await statIfExists(path);
    const file = await open(path);
    try {
      const start = Buffer.alloc(2);
      await file.read(start, 0, start.length, 0);
      return PEM_STARTS.includes(start.toString('latin1')) ? 'PEM' : 'DER';
    } finally {
      await file.close();
    }
  } catch (error) {
    throw asErrorMsg(error, 'getFileEncoding', { title: `Не удалось открыть файл ${basename(path)}` });
  }
}
