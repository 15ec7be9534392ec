import { basename, extname, join } from 'node:path';
import { cms } from '../../../platform/crypto';
import { TEMP_DIR } from '../../constants/paths';
import { asErrorMsg } from '../failure';
import { fillNewFile } from '../files';
import { loadAsyncPromise } from './OstrelCryptoAPI';
import { expectProvider } from './provider';

/** Result of `unsignFile` for a detached signature, which does not contain its document. */
export const IS_DETACHED = 'isDetached';

/** Extracts the document from an attached signature and returns its path. If the name is taken, a number is added. */
export async function unsignFile(
  filePath: string,
  savePath = join(TEMP_DIR, basename(filePath, extname(filePath))),
): Promise<string> {
  try {
    expectProvider();
    const signedData = new cms.SignedData();
    await loadAsyncPromise(signedData, filePath);
    if (signedData.isDetached()) return IS_DETACHED;
    return await fillNewFile(savePath, (free) => writeContent(signedData, free));
  } catch (error) {
    const title = `Ошибка снятия подписи с файла ${basename(filePath)}`;
    throw asErrorMsg(error, 'Unsign file', { title });
  }
}

const writeContent = (signedData: cms.SignedData, path: string): Promise<void> =>
  new Promise((resolve, reject) => {
    signedData.writeContent(path, (error) =>
      error === null ? resolve() : reject(new Error(`writeFile: ${error}`)),
    );
  });
