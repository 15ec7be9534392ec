import { extname } from 'node:path';
import { cms } from '../../../platform/crypto';
import { hasSignatureExtension, isBinExtension } from '../files';
import { loadAsyncPromise } from './OstrelCryptoAPI';

/** Decides by the extension. Only a ".bin" file is opened to find out, because it may contain anything. */
export async function isSignature(filePath: string): Promise<boolean> {
  if (!isBinExtension(extname(filePath))) return hasSignatureExtension(filePath);
  return loadAsyncPromise(new cms.SignedData(), filePath).then(
    () => true,
    () => false,
  );
}
