import { extname } from 'node:path';
import { cms } from '../../../platform/crypto';
import { hasSignatureExtension, isBinExtension } from '../files';
import { loadAsyncPromise } from './OstrelCryptoAPI';

/** A ".bin" file may contain anything, so it is opened to find out. */
export async function isSignature(filePath: string): Promise<boolean> {
  if (!isBinExtension(extname(filePath))) return hasSignatureExtension(filePath);
  return loadAsyncPromise(new cms.SignedData(), filePath).then(
    () => true,
    () => false,
  );
}
