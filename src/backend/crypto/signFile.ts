import { copyFile, rm, writeFile } from 'node:fs/promises';
import { basename, dirname, extname, join, resolve } from 'node:path';
import { cms, type pki } from '../../../platform/crypto';
import type { ResultFileInfo, SignParams, StepResult } from '../../types/processing';
import { asErrorMsg, failure } from '../failure';
import {
  copyFilePromise,
  createUnderFreeName,
  getFileInfo,
  hasSignatureExtension,
  isBinExtension,
  isFileExists,
} from '../files';
import { provideContent } from './detachedContent';
import { getFileEncoding, type FileEncoding } from './getFileEncoding';
import { getSignProps } from './getSignProps';
import { loadAsyncPromise, saveAsyncPromise, signAsyncPromise } from './OstrelCryptoAPI';
import { cadesEnabled, expectProvider } from './provider';
import { setCadesOrTSPParams } from './setCadesOrTSPParams';

export interface SignOrder {
  /** The signer's certificate. */
  readonly certPkiObject: pki.Certificate;
  readonly filePath: string;
  /** Folder of the results; beside the source when empty. */
  readonly selectedPath: string;
  readonly signParams: SignParams;
  readonly deleteSourceFiles: boolean;
  /** The signature is only a step on the way to an encrypted file. */
  readonly willBeEncryptAfterSign: boolean;
  /** Folder for the signature alone, when it goes into an archive or is encrypted. */
  readonly tmpDirPath?: string;
  readonly isResultAnArchive: boolean;
}

/** Signed data that is ready to be signed. */
interface Prepared {
  readonly signedData: cms.SignedData;
  readonly encoding: FileEncoding;
  /** A signature that gets a further signer, not a document. */
  readonly isCosigned: boolean;
  /** The document of a signature that does not hold it. */
  readonly document?: string;
}

/**
 * Signs a file, or adds a signer to a signature, and checks what was written. The first file of the result is the
 * signature; the documents that belong to it follow.
 */
export async function signFile(order: SignOrder): Promise<StepResult> {
  const { certPkiObject, filePath, signParams } = order;
  try {
    expectProvider();
    const prepared = await prepare(filePath, signParams);
    await signAsyncPromise(prepared.signedData, certPkiObject, filePath);
    const { signature, copy } = await save(prepared, order);
    const signProps = await getSignProps(signature, filePath, prepared.document ?? filePath);

    // The source may go only when the new signer's signature holds, which stands last.
    const isDeleted =
      order.deleteSourceFiles &&
      signParams.signType !== 'detached' &&
      signature !== filePath &&
      signProps.at(-1)?.isValidSign === true;
    const files: ResultFileInfo[] = [
      { ...(await getFileInfo(signature)), signProps, isFinal: !order.willBeEncryptAfterSign },
    ];
    if (!prepared.isCosigned && !isDeleted) {
      files.push({ ...(await getFileInfo(filePath)), isOriginalFile: prepared.document !== undefined });
    }
    if (prepared.isCosigned && prepared.document) {
      files.push({ ...(await getFileInfo(prepared.document)), isOriginalFile: true });
    }
    if (copy) files.push(await getFileInfo(copy));
    return { files, toDelete: isDeleted ? [filePath] : [] };
  } catch (error) {
    throw asErrorMsg(error, 'signFile', { title: `Не удалось подписать файл ${basename(filePath)}` });
  }
}

async function prepare(filePath: string, signParams: SignParams): Promise<Prepared> {
  const signedData = new cms.SignedData();
  if (cadesEnabled) {
    try {
      setCadesOrTSPParams(signedData, signParams);
    } catch (error) {
      const title = 'Ошибка получения параметров CAdES/TSP';
      throw asErrorMsg(error, 'Error getting CAdES/TSP params', { title });
    }
  }
  if (await isSignature(filePath)) {
    return { signedData, isCosigned: true, ...(await loadSignature(signedData, filePath, signParams)) };
  }

  const isDetached = signParams.signType === 'detached';
  signedData.policies = isDetached ? ['detached'] : [];
  try {
    signedData.content = { type: cms.SignedDataContentType.url, data: filePath };
  } catch (error) {
    const title = `Не удалось открыть файл ${basename(filePath)}`;
    throw asErrorMsg(error, 'sign file: set cms content', { title });
  }
  const encoding = signParams.signatureEncoding === 'PEM' ? 'PEM' : 'DER';
  return { signedData, encoding, isCosigned: false, ...(isDetached && { document: filePath }) };
}

/** A ".bin" file can hold anything, so there the file itself has to tell. */
async function isSignature(filePath: string): Promise<boolean> {
  if (!isBinExtension(extname(filePath))) return hasSignatureExtension(filePath);
  return loadAsyncPromise(new cms.SignedData(), filePath).then(
    () => true,
    () => false,
  );
}

async function loadSignature(signedData: cms.SignedData, filePath: string, { originalFile }: SignParams) {
  await loadAsyncPromise(signedData, filePath);
  // The file keeps the encoding that the first signer chose.
  const encoding = await getFileEncoding(filePath);
  if (!signedData.isDetached()) return { encoding };
  signedData.policies = ['detached'];
  const document = await provideContent(signedData, filePath, originalFile || undefined);
  if (!document) {
    throw failure({
      title: `Не удалось найти исходный файл для подписи ${basename(filePath)}`,
      text: 'signFile: No sign content',
    });
  }
  return { encoding, document };
}

/** Writes the signature and, in a folder of its own, a copy of the document beside it. */
async function save(
  { signedData, encoding, isCosigned, document }: Prepared,
  { filePath, selectedPath, tmpDirPath, isResultAnArchive, signParams }: SignOrder,
): Promise<{ signature: string; copy?: string }> {
  const name = isCosigned ? basename(filePath) : `${basename(filePath)}.${extensionOf(signParams)}`;
  const target = join(tmpDirPath || selectedPath || dirname(filePath), name);
  if (resolve(target) === resolve(filePath)) {
    // Written beside the old signature, which gives way to the complete one.
    await saveAsyncPromise(signedData, encoding, filePath, filePath);
    return { signature: filePath };
  }
  const isCopied =
    document !== undefined &&
    selectedPath !== '' &&
    !isResultAnArchive &&
    resolve(dirname(document)) !== resolve(selectedPath);
  const isPair = isCopied && join(selectedPath, basename(document)) === withoutExtension(target);
  const signature = await reserve(target, document, isPair);
  const pair = isPair ? withoutExtension(signature) : undefined;
  try {
    await saveAsyncPromise(signedData, encoding, signature, filePath);
  } catch (error) {
    await Promise.all([signature, pair].map((path) => path && rm(path, { force: true })));
    throw error;
  }
  return { signature, copy: isCopied ? await copyDocument(document, selectedPath, pair) : undefined };
}

/** Comes from web services as well. */
const extensionOf = ({ signatureExtension = '' }: SignParams): string =>
  /^[\p{L}\p{N}]{1,20}$/u.test(signatureExtension) ? signatureExtension : 'sig';

const withoutExtension = (path: string): string => path.slice(0, path.length - extname(path).length);

/**
 * Takes the first free name, for a pair one that is free for the document as well. A detached signature is later checked
 * against the file of its name: no other one may stand there.
 */
const reserve = (signature: string, document: string | undefined, isPair: boolean): Promise<string> =>
  createUnderFreeName(signature, async (free) => {
    const namesake = withoutExtension(free);
    await writeFile(free, '', { flag: 'wx' });
    try {
      if (isPair) await writeFile(namesake, '', { flag: 'wx' });
      else if (document && namesake !== document && (await isFileExists(namesake))) {
        throw Object.assign(new Error('The name belongs to another document'), { code: 'EEXIST' });
      }
    } catch (error) {
      await rm(free);
      throw error;
    }
  });

/** The signature stands without the copy as well, so a failure is only told on the console. */
async function copyDocument(document: string, folder: string, pair?: string): Promise<string | undefined> {
  try {
    if (!pair) return await copyFilePromise(document, folder);
    await copyFile(document, pair);
    return pair;
  } catch (error) {
    console.error('signFile: copy of the document:', error);
    if (pair) await rm(pair, { force: true });
    return undefined;
  }
}
