import { basename } from 'node:path';
import type { cms } from '../../../../platform/crypto';
import { asErrorMsg } from '../../failure';
import { verifyAsyncPromise, type VerificationResult } from '../OstrelCryptoAPI';

/** Checks one signer. Returns undefined if the document of a detached signature is not available. */
export async function verifySign(
  signedData: cms.SignedData,
  filePath: string,
  originalFile: string | undefined,
  signer: cms.Signer,
): Promise<VerificationResult | undefined> {
  try {
    if (!signedData.isContentAvailable) return undefined;
    return await verifyAsyncPromise(signedData, filePath, originalFile, signer);
  } catch (error) {
    const title = `Не удалось проверить подпись для файла ${basename(filePath)}`;
    throw asErrorMsg(error, 'verifySign', { title });
  }
}
