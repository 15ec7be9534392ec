import { basename } from 'node:path';
import { DataFormat, pki, type EncryptAlg } from '../../../../platform/crypto';
import { getFileEncoding } from '../getFileEncoding';
import { expectProvider } from '../provider';
import { dataBase } from '../../singletons';
import { promisifyOperation } from './promisifyOperation';

/** The key usage that certificates of recipients must allow. Read each time, because the user may change the option. */
export async function keyUsagePolicy(): Promise<string> {
  return (await dataBase.getGlobalOption('useEncKuPolicyKeyAgreement'))
    ? 'kupCheckKeyAgree'
    : 'kupCheckKeyEnc';
}

/** Whether the key usage of the certificate allows encryption. Many people have a separate certificate for signing. */
export async function isForEncryption(certificate: pki.Certificate): Promise<boolean> {
  const cipher = new pki.Cipher();
  cipher.kuPolicy = await keyUsagePolicy();
  return cipher.accepts(certificate);
}

export const encryptAsyncPromise = (
  cipher: pki.Cipher,
  inputPath: string,
  outputPath: string,
  algorithm: EncryptAlg,
  format: DataFormat,
): Promise<void> =>
  promisifyOperation(
    { title: `Не удалось зашифровать файл ${basename(inputPath)}`, call: 'encryptAsync' },
    (callback) => cipher.encryptAsync(inputPath, outputPath, callback, algorithm, format),
  );

export async function decryptPromise(inputPath: string, outputPath: string): Promise<void> {
  expectProvider();
  const cipher = new pki.Cipher();
  cipher.kuPolicy = await keyUsagePolicy();
  const format = DataFormat[await getFileEncoding(inputPath)];
  return promisifyOperation(
    { title: `Не удалось расшифровать файл ${basename(inputPath)}`, call: 'decryptAsync' },
    (callback) => cipher.decryptAsync(inputPath, outputPath, callback, format),
  );
}
