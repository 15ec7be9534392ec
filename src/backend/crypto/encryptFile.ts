import { basename, dirname, extname, join, resolve } from 'node:path';
import { DataFormat, EncryptAlg, pki } from '../../../platform/crypto';
import type { EncryptParams, ResultFileInfo, StepResult } from '../../types/processing';
import { asErrorMsg } from '../failure';
import {
  fillNewFile,
  flushFolder,
  flushToDisk,
  getFileInfo,
  renameUnsignedNoReplace,
  hasSignatureBeside,
  replaceUnchanged,
} from '../files';
import { encryptAsyncPromise, keyUsagePolicy } from './OstrelCryptoAPI';
import { expectProvider } from './provider';

export interface EncryptFileOptions {
  /** Certificates of the recipients. */
  readonly certPkiObjects: readonly pki.Certificate[];
  readonly filePath: string;
  /** Folder of the result. If empty, it is saved beside the source file. */
  readonly selectedPath: string;
  readonly encryptParams: EncryptParams;
  readonly deleteSourceFiles: boolean;
  /** The source file is a signature that was made as an intermediate file, so it is not returned as a result. */
  readonly signOperation: boolean;
  /** The name of the result is derived from this name, by default from that of the source file. */
  readonly name?: string;
  /**
   * The result gets its final name when this has resolved, so that results with the same name are numbered in the order of the
   * batch.
   */
  readonly turn?: () => Promise<void>;
  /** Renames the complete result. Must throw EEXIST if the name is taken, so that the next number is tried. */
  readonly give?: typeof renameUnsignedNoReplace;
}

const ALGORITHMS: Readonly<Record<string, EncryptAlg>> = {
  ZODE_R3412_2015_M: EncryptAlg.ZODE_R3412_2015_M,
  ZODE_R3412_2015_K: EncryptAlg.ZODE_R3412_2015_K,
};

/** Encrypts a file for all recipients. If that fails, no incomplete result remains. */
export async function encryptFile(order: EncryptFileOptions): Promise<StepResult> {
  const { filePath, selectedPath, deleteSourceFiles, signOperation } = order;
  try {
    expectProvider();
    const { name = basename(filePath), turn } = order;
    const isEncrypted = extname(name) === '.enc';
    const named = join(selectedPath || dirname(filePath), name);
    // An encrypted file that is encrypted again keeps its name "a.enc". But if there is a signature "a.enc.sig", which belongs to
    // the old content, the new file is called "a.enc.enc".
    const keepsName = isEncrypted && !(await hasSignatureBeside(named));
    const target = keepsName ? named : `${named}.enc`;
    const cipher = await makeCipher(order.certPkiObjects);
    const write = async (path: string): Promise<void> => {
      await encryptTo(path, cipher, order);
      // The user may delete the source file as soon as they see the result. So the result must be on the disk before it gets its
      // final name.
      await flushToDisk(path);
      await turn?.();
    };
    // An encrypted file that is encrypted again in the same folder is replaced only if the source is to be deleted. Otherwise it
    // stays, because users who encrypt only for others could not open the new one.
    const isReplaced = deleteSourceFiles && resolve(target) === resolve(filePath);
    if (isReplaced) await replaceUnchanged(await getFileInfo(filePath), write);
    const output = isReplaced
      ? target
      : await fillNewFile(target, write, undefined, order.give ?? renameUnsignedNoReplace);

    const isDeleted = deleteSourceFiles && !isReplaced;
    if (isDeleted) {
      await flushToDisk(output);
      await flushFolder(dirname(output));
    }
    const files: ResultFileInfo[] = [{ ...(await getFileInfo(output)), isFinal: true }];
    if (!isEncrypted && !isDeleted && !signOperation) files.push(await getFileInfo(filePath));
    return { files };
  } catch (error) {
    throw asErrorMsg(error, 'encryptFile', { title: `Не удалось зашифровать файл ${filePath}` });
  }
}

async function makeCipher(certificates: readonly pki.Certificate[]): Promise<pki.Cipher> {
  const recipients = new pki.CertificateCollection();
  for (const certificate of certificates) recipients.push(certificate);
  const cipher = new pki.Cipher();
  cipher.kuPolicy = await keyUsagePolicy();
  cipher.recipientsCerts = recipients;
  return cipher;
}

const encryptTo = (path: string, cipher: pki.Cipher, { filePath, encryptParams }: EncryptFileOptions) =>
  encryptAsyncPromise(
    cipher,
    filePath,
    path,
    ALGORITHMS[encryptParams.encryptionAlgorithm ?? ''] ?? EncryptAlg.ZODE_28147,
    encryptParams.fileEncoding === 'BASE-64' ? DataFormat.PEM : DataFormat.DER,
  );
