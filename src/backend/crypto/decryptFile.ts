import { basename, join } from 'node:path';
import { TEMP_DIR } from '../../constants/paths';
import { asErrorMsg } from '../failure';
import { fillNewFile } from '../files';
import { decryptPromise } from './OstrelCryptoAPI';

/** Decrypts a file with the provider's keys, under the first free name; gives the path of the plain file. */
export async function decryptFile(
  filePath: string,
  savePath = join(TEMP_DIR, basename(filePath, '.enc')),
): Promise<string> {
  try {
    return await fillNewFile(savePath, (free) => decryptPromise(filePath, free));
  } catch (error) {
    throw asErrorMsg(error, 'decryptFile', { title: `Не удалось расшифровать файл ${filePath}` });
  }
}
