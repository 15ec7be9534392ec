import { basename, dirname, extname, join, resolve } from 'node:path';
import { DataFormat, EncryptAlg, pki } from '../../../platform/crypto';
import type { EncryptParams, ResultFileInfo, StepResult } from '../../types/processing';
import { asErrorMsg } from '../failure';
import {
  fillNewFile,
  flushNames,
  flushToDisk,
  getFileInfo,
  giveUnsignedName,
  hasSignatureBeside,
  replaceUnchanged,
} from '../files';
import { encryptAsyncPromise, keyUsagePolicy } from './OstrelCryptoAPI';
import { expectProvider } from './provider';

export interface EncryptOrder {
  /** The recipients. */
  readonly certPkiObjects: readonly pki.Certificate[];
  readonly filePath: string;
  /** Folder of the result; beside the source when empty. */
  readonly selectedPath: string;
  readonly encryptParams: EncryptParams;
  readonly deleteSourceFiles: boolean;
  /** The source is a signature that was made on the way, so nobody wants to see it listed. */
  readonly signOperation: boolean;
  /** What the result is named after; the source's own name when left out. */
  readonly name?: string;
  /** The result gets its name when this has resolved. */
  readonly turn?: () => Promise<void>;
  /** Gives the complete result its name; a taken one is refused with EEXIST. */
  readonly give?: typeof giveUnsignedName;
}

const ALGORITHMS: Readonly<Record<string, EncryptAlg>> = {
  ZODE_R3412_2015_M: EncryptAlg.ZODE_R3412_2015_M,
  ZODE_R3412_2015_K: EncryptAlg.ZODE_R3412_2015_K,
};

/** Encrypts a file for all recipients: whole, or not at all. */
export async function encryptFile(order: EncryptOrder): Promise<StepResult> {
  const { filePath, selectedPath, deleteSourceFiles, signOperation } = order;
  try {
    expectProvider();
    const { name = basename(filePath), turn } = order;
    const isEncrypted = extname(name) === '.enc';
    const named = join(selectedPath || dirname(filePath), name);
    // A signature of that name belongs to the old file, which comes back under it when the new one is opened.
    const keepsName = isEncrypted && !(await hasSignatureBeside(named));
    const target = keepsName ? named : `${named}.enc`;
    const cipher = await makeCipher(order.certPkiObjects);
    const write = async (path: string): Promise<void> => {
      await encryptTo(path, cipher, order);
      // Whoever sees it under its name may delete the source at once.
      await flushToDisk(path);
      await turn?.();
    };
    // Encrypted anew where it lies, a file that is to go is replaced once the new one is complete. Any other stays: whoever encrypts
    // for others alone could not open it any more.
    const isReplaced = deleteSourceFiles && resolve(target) === resolve(filePath);
    if (isReplaced) await replaceUnchanged(await getFileInfo(filePath), write);
    const output = isReplaced
      ? target
      : await fillNewFile(target, write, undefined, order.give ?? giveUnsignedName);

    const isDeleted = deleteSourceFiles && !isReplaced;
    if (isDeleted) {
      await flushToDisk(output);
      await flushNames(dirname(output));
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

const encryptTo = (path: string, cipher: pki.Cipher, { filePath, encryptParams }: EncryptOrder) =>
  encryptAsyncPromise(
    cipher,
    filePath,
    path,
    ALGORITHMS[encryptParams.encryptionAlgorithm ?? ''] ?? EncryptAlg.ZODE_28147,
    encryptParams.fileEncoding === 'BASE-64' ? DataFormat.PEM : DataFormat.DER,
  );
