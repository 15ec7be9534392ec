import { closeSync, openSync, readSync } from 'node:fs';
import { basename } from 'node:path';
import { asErrorMsg } from '../failure';

export type FileEncoding = 'DER' | 'PEM';

/** A marker line begins with "--", the Base64 text of a DER structure with "MI". */
const PEM_STARTS = ['--', 'MI'];

/**
 * The `DataFormat` by name in which a signature, an encrypted file, a certificate or a list is to be read. Two bytes are
 * read at once: to hand them to a thread and back would take twenty times as long, for each file of a batch.
 */
export async function getFileEncoding(path: string): Promise<FileEncoding> {
  try {
    const file = openSync(path, 'r');
    try {
      const start = Buffer.alloc(2);
      readSync(file, start);
      return PEM_STARTS.includes(start.toString('latin1')) ? 'PEM' : 'DER';
    } finally {
      closeSync(file);
    }
  } catch (error) {
    throw asErrorMsg(error, 'getFileEncoding', { title: `Не удалось открыть файл ${basename(path)}` });
  }
}
