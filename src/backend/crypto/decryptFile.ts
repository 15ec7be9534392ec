import { basename, join } from 'node:path';
import { pki } from '../../../platform/crypto';
import { TEMP_DIR } from '../../constants/paths';
import { asErrorMsg } from '../failure';
import { createUnderFreeName, fillNewFile, renameNoReplace, isFileEncrypted } from '../files';
import { decryptPromise } from './OstrelCryptoAPI';

/**
 * Decrypts a file and returns the path of its content. If the content is encrypted itself, ".enc" is added to its name, or else
 * it would be opened as a document.
 */
export async function decryptFile(
  filePath: string,
  savePath = join(TEMP_DIR, basename(filePath, '.enc')),
): Promise<string> {
  try {
    const path = await fillNewFile(savePath, (free) => decryptPromise(filePath, free));
    if (isFileEncrypted(path) || !(await new pki.Cipher().isEncrypted(path))) return path;
    return await createUnderFreeName(`${path}.enc`, (free) => renameNoReplace(path, free));
  } catch (error) {
    throw asErrorMsg(error, 'decryptFile', { title: `Не удалось расшифровать файл ${filePath}` });
  }
}
