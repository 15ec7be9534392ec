import { basename } from 'node:path';
import { DataFormat, type cms, type pki, type ServiceCircuitBreaker } from '../../../../platform/crypto';
import { getFileEncoding, type FileEncoding } from '../getFileEncoding';
import { isCspAvailable, PROVIDER_MISSING } from '../provider';
import { promisifyOperation } from './promisifyOperation';

export interface VerificationResult {
  readonly isValid: boolean;
  /** Path of the document, as the caller passed it. */
  readonly originalFile?: string;
}

/** If `work` fails, removes the document from `signedData` (`freeContent`). */
async function freeingOnFailure<T>(signedData: cms.SignedData, work: Promise<T>): Promise<T> {
  try {
    return await work;
  } catch (error) {
    signedData.freeContent();
    throw error;
  }
}

export const signAsyncPromise = (
  signedData: cms.SignedData,
  certificate: pki.Certificate,
  filePath: string,
  services?: ServiceCircuitBreaker,
): Promise<void> =>
  freeingOnFailure(
    signedData,
    promisifyOperation(
      { title: `Не удалось подписать файл ${basename(filePath)}`, call: 'signAsync' },
      (callback) => signedData.signAsync(certificate, callback, services),
    ),
  );

/**
 * Saves the signature, and then removes the document from `signedData`, even after an error. `filePath` is the file that the user
 * signs, and only used in error messages.
 */
export async function saveAsyncPromise(
  signedData: cms.SignedData,
  encoding: FileEncoding,
  savePath: string,
  filePath: string,
): Promise<void> {
  try {
    await promisifyOperation(
      { title: `Не удалось сохранить файл ${basename(filePath)}`, call: 'saveAsync' },
      (callback) => signedData.saveAsync(savePath, DataFormat[encoding], callback),
    );
  } finally {
    signedData.freeContent();
  }
}

export async function loadAsyncPromise(signedData: cms.SignedData, filePath: string): Promise<void> {
  const format = DataFormat[await getFileEncoding(filePath)];
  const title = isCspAvailable ? `Не удалось открыть файл ${basename(filePath)}` : PROVIDER_MISSING;
  const loaded = promisifyOperation({ title, call: 'loadAsync' }, (callback) =>
    signedData.loadAsync(filePath, format, callback),
  );
  return freeingOnFailure(signedData, loaded);
}

/** Like `loadAsyncPromise`, for signed data that is already in memory. The file is only read to determine its encoding. */
export async function importAsyncPromise(
  signedData: cms.SignedData,
  filePath: string,
  bytes: Uint8Array,
): Promise<void> {
  const format = DataFormat[await getFileEncoding(filePath)];
  const title = `Не удалось открыть файл ${basename(filePath)}`;
  const imported = promisifyOperation({ title, call: 'importAsync' }, (callback) =>
    signedData.importAsync(bytes, format, callback),
  );
  return freeingOnFailure(signedData, imported);
}

/** Checks one signer, or all of them if `signer` is undefined. */
export async function verifyAsyncPromise(
  signedData: cms.SignedData,
  filePath: string,
  originalFile?: string,
  signer?: cms.Signer,
): Promise<VerificationResult> {
  const title = `Не удалось проверить подпись для файла ${basename(filePath)}`;
  const isValid = await promisifyOperation<boolean>({ title, call: 'verifyAsync' }, (callback) =>
    signedData.verifyAsync(callback, signer),
  );
  return { isValid, ...(originalFile !== undefined && { originalFile }) };
}
