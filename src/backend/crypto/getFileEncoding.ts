import { open } from 'node:fs/promises';
import { basename } from 'node:path';
import { asErrorMsg } from '../failure';
import { statIfExists } from '../files/expectUnchanged';

export type FileEncoding = 'DER' | 'PEM';

/** PEM files start with a "-----BEGIN" line, or with "MI", which is the Base64 text of a DER structure. */
const PEM_STARTS = ['--', 'MI'];

/** Returns the encoding of a signature, an encrypted file, a certificate or a CRL, as a key of `DataFormat`. */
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
