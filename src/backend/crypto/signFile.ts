import { access, constants } from 'node:fs/promises';
import { basename, dirname, extname, join, resolve } from 'node:path';
import { cms, membersOf, type pki, type ServiceCircuitBreaker } from '../../../platform/crypto';
import { copyFile } from '../../../platform/files/copyFile';
import type { FileFacts } from '../../types/fileInfo';
import type { ResultFileInfo, SignParams, StepResult } from '../../types/processing';
import { asErrorMsg, failure } from '../failure';
import {
  copyFilePromise,
  createUnderFreeName,
  removeQuietly,
  expectConfirmed,
  expectUnchanged,
  flushToDisk,
  getFileInfo,
  renameAllNoReplace,
  hasSignatureBeside,
  isTaken,
  statIfExists,
  documentNameFor,
  changedSinceConfirmedError,
  replaceUnchanged,
  partialPathFor,
  whileLocked,
} from '../files';
import { provideContent } from './detachedContent';
import { getFileEncoding, type FileEncoding } from './getFileEncoding';
import { getSignProps } from './getSignProps';
import { isSignature } from './isSignature';
import { loadAsyncPromise, saveAsyncPromise, signAsyncPromise, verifyAsyncPromise } from './OstrelCryptoAPI';
import { cadesEnabled, expectProvider } from './provider';
import { setCadesOrTSPParams } from './setCadesOrTSPParams';
import { whyBroken } from './signProps/whyBroken';

export interface SignFileOptions {
  /** The signer's certificate. */
  readonly certPkiObject: pki.Certificate;
  readonly filePath: string;
  /** Folder for the results. If empty, they are saved beside the source file. */
  readonly selectedPath: string;
  readonly signParams: SignParams;
  /** State of the file when the user confirmed the operation. For a detached signature file, state of its document. */
  readonly confirmed?: FileFacts;
  readonly deleteSourceFiles: boolean;
  /** The signature is an intermediate file, which will be encrypted. */
  readonly willBeEncryptAfterSign: boolean;
  /** Folder for a signature that will be archived or encrypted. */
  readonly tmpDirPath?: string;
  readonly isResultAnArchive: boolean;
  /** Shared by all files of a run, so that they do not all wait for a time-stamp or OCSP service that is unreachable. */
  readonly services?: ServiceCircuitBreaker;
}

/** A document or a signature file, prepared for signing. */
interface Prepared {
  readonly signedData: cms.SignedData;
  readonly encoding: FileEncoding;
  /** The file is a signature file that gets another signer. */
  readonly isCosigned: boolean;
  /** Path of the document, if the signature is detached. */
  readonly document?: string;
}

/**
 * Signs a file, or adds a signer to a signature file, and checks the result. The first returned file is the signature, followed
 * by its document.
 */
export async function signFile(order: SignFileOptions): Promise<StepResult> {
  const { filePath, signParams } = order;
  try {
    expectProvider();
    // Lock a signature file that gets another signer: if two users added one at the same moment, one signature would be lost.
    const { prepared, signature, copy } =
      resolve(targetOf(order)) === resolve(filePath) && (await isSignature(filePath))
        ? await whileLocked(
            filePath,
            async (expectLocked) => signAndSave(order, { noted: await getFileInfo(filePath), expectLocked }),
            order.services?.stop,
          )
        : await signAndSave(order);
    // Prefer the copy beside the signature, because from now on the source file may be changed or deleted.
    const document = copy ?? prepared.document;
    const { signProps, remark } = await checkSaved(signature, document, order);

    // A source file that the batch will delete at its end is not returned as a result. `at(-1)` is the new signer.
    const isSourceUnwanted =
      order.deleteSourceFiles &&
      signParams.signType !== 'detached' &&
      signature !== filePath &&
      signProps?.at(-1)?.isValidSign === true;
    const files: ResultFileInfo[] = [
      { ...(await getFileInfo(signature)), signProps, isFinal: !order.willBeEncryptAfterSign },
    ];
    // If the document was copied beside the signature, return only the copy. Otherwise, the results would contain the document
    // twice, and it would be sent twice.
    const source = prepared.isCosigned || isSourceUnwanted ? undefined : filePath;
    const other = document ?? source;
    // The document may have been deleted since. The signature is valid all the same.
    const found = other && (order.tmpDirPath ? await getFileInfo(other) : await statIfExists(other));
    if (found) files.push({ ...found, isOriginalFile: document !== undefined });
    return { files, remark };
  } catch (error) {
    throw asErrorMsg(error, 'signFile', { title: `Не удалось подписать файл ${basename(filePath)}` });
  }
}

/** A signature file that is replaced by a version with one more signer. */
interface Replaced {
  /** State of the file before it was read. */
  readonly noted: FileFacts;
  readonly expectLocked: () => Promise<void>;
}

async function signAndSave(order: SignFileOptions, old?: Replaced) {
  const { certPkiObject, filePath, signParams } = order;
  const prepared = await prepare(filePath, signParams);
  await signAsyncPromise(prepared.signedData, certPkiObject, filePath, order.services);
  // Check now, because the document has been read, but no signature is written yet.
  await expectConfirmed(order.confirmed);
  const compared = prepared.isCosigned ? await expectOneText(prepared) : undefined;
  // `isCosigned` is false if the signature file was replaced by a document while this program waited for the lock. The signature
  // is then saved as a new file, so that the document is not overwritten.
  if (!old || !prepared.isCosigned) return { prepared, ...(await save(prepared, order, compared)) };
  const write = async (part: string): Promise<void> => {
    await saveAsyncPromise(prepared.signedData, prepared.encoding, part, filePath);
    await old.expectLocked();
  };
  // `replaceUnchanged` detects changes by programs that do not use the lock.
  await replaceUnchanged(old.noted, write, 'Файл изменился во время подписания, подпишите его ещё раз');
  return { prepared, signature: filePath, copy: undefined };
}

/**
 * Returns the path of the result if a signer is added to "договор.pdf.sig". If "договор.pdf" gets a new signature, `save` adds
 * the extension to this path.
 */
const targetOf = ({ tmpDirPath, selectedPath, filePath }: SignFileOptions): string =>
  join(tmpDirPath || selectedPath || dirname(filePath), basename(filePath));

/**
 * Checks the saved signature. If it is already in the user's folder, an error is returned as a remark, because after a failure
 * the user would sign again.
 */
async function checkSaved(
  signature: string,
  document: string | undefined,
  { filePath, tmpDirPath }: SignFileOptions,
): Promise<Pick<ResultFileInfo, 'signProps'> & Pick<StepResult, 'remark'>> {
  try {
    const signProps = await getSignProps(signature, filePath, document ?? filePath);
    const { isValidSign, reason: text } = signProps.at(-1)!;
    if (isValidSign) return { signProps };
    // The document was probably changed during signing.
    const remark = failure({ title: `Новая подпись не прошла проверку: ${basename(filePath)}`, text });
    if (tmpDirPath) throw remark;
    return { signProps, remark };
  } catch (error) {
    if (tmpDirPath) throw error;
    const title = `Не удалось проверить подпись для файла ${basename(filePath)}`;
    return { remark: asErrorMsg(error, 'signFile', { title }) };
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
    await access(filePath, constants.R_OK);
    signedData.content = { type: cms.SignedDataContentType.url, data: filePath };
  } catch (error) {
    const title = `Не удалось открыть файл ${basename(filePath)}`;
    throw asErrorMsg(error, 'sign file: set cms content', { title });
  }
  const encoding = signParams.signatureEncoding === 'PEM' ? 'PEM' : 'DER';
  return { signedData, encoding, isCosigned: false, ...(isDetached && { document: filePath }) };
}

async function loadSignature(
  signedData: cms.SignedData,
  filePath: string,
  { originalFile, contentDigest }: SignParams,
) {
  await loadAsyncPromise(signedData, filePath);
  // The signature file keeps its encoding, whatever `signParams` says.
  const encoding = await getFileEncoding(filePath);
  if (!signedData.isDetached()) {
    if (contentDigest) await expectContent(signedData, filePath, contentDigest);
    return { encoding };
  }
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

/** Throws if the signed document is not the one that the user has seen. Other signers may have been added since. */
async function expectContent(signedData: cms.SignedData, filePath: string, digest: string): Promise<void> {
  const signer = membersOf(signedData.signers()).find(({ contentDigest }) => contentDigest === digest);
  const { isValid } = signer
    ? await verifyAsyncPromise(signedData, filePath, undefined, signer)
    : { isValid: false };
  if (!isValid) throw changedSinceConfirmedError();
}

/**
 * Throws if the document is not the one that the other signers have signed, because no document would fit all signatures of the
 * file. Returns the state of the document before the comparison.
 */
async function expectOneText({ signedData, document }: Prepared): Promise<FileFacts | undefined> {
  const compared = document === undefined ? undefined : await getFileInfo(document);
  if (compared && !(await signedData.isContentOfAll())) {
    throw new Error(whyBroken({ state: 'broken', reason: 'contentChanged' }));
  }
  return compared;
}

/** Saves the signature, and a copy of the document beside it if the folder is another one. If anything fails, neither remains. */
async function save(
  { signedData, encoding, isCosigned, document }: Prepared,
  order: SignFileOptions,
  compared: FileFacts | undefined,
): Promise<{ signature: string; copy?: string }> {
  const { filePath, selectedPath, isResultAnArchive, willBeEncryptAfterSign, signParams } = order;
  const target = isCosigned ? targetOf(order) : `${targetOf(order)}.${extensionOf(signParams)}`;
  const isCopied =
    document !== undefined &&
    selectedPath !== '' &&
    !isResultAnArchive &&
    // The encrypted archive contains the document, which must not be copied unencrypted.
    !willBeEncryptAfterSign &&
    resolve(dirname(document)) !== resolve(selectedPath);
  const part = await partialPathFor(target);
  const isPair = isCopied && documentNameFor(target, document) === basename(withoutExtension(target));
  const pair = isPair ? await partialPathFor(target) : undefined;
  let copy: string | undefined;
  try {
    await saveAsyncPromise(signedData, encoding, part, filePath);
    if (pair) await copyDocument(document!, pair);
    else if (isCopied) copy = await copyFilePromise(document, selectedPath);
    if (isCopied) await expectConfirmed(order.confirmed);
    if (isCopied && compared) await expectUnchanged(compared);
    // Flush the files, or else a power cut could leave an empty signature, although the user was told that it is saved.
    if (!order.tmpDirPath) await Promise.all([part, pair].map((path) => path && flushToDisk(path)));
    const signature = await createUnderFreeName(target, (free) =>
      nameSignature({ part, pair, document }, free),
    );
    return { signature, copy: pair ? withoutExtension(signature) : copy };
  } catch (error) {
    await Promise.all([part, pair, copy].map((path) => path && removeQuietly(path)));
    throw error;
  }
}

/** Web services may set the extension, so it must not contain a path. */
const extensionOf = ({ signatureExtension = '' }: SignParams): string =>
  /^[\p{L}\p{N}]{1,20}$/u.test(signatureExtension) ? signatureExtension : 'sig';

const withoutExtension = (path: string): string => path.slice(0, path.length - extname(path).length);

async function copyDocument(document: string, path: string): Promise<void> {
  try {
    await copyFile(document, path);
  } catch (error) {
    const title = `Не удалось скопировать документ ${basename(document)} к его подписи`;
    throw asErrorMsg(error, 'signFile', { title });
  }
}

interface Complete {
  /** Partial file with the signature. */
  readonly part: string;
  /** Partial file with a copy of the document, which is to be placed beside the signature. */
  readonly pair?: string;
  readonly document?: string;
}

/**
 * Gives the signature and the copy of its document their final names. Throws EEXIST, so that the next number is tried, if one of
 * them would get a name that matches a document or signature it does not belong to.
 */
async function nameSignature({ part, pair, document }: Complete, free: string): Promise<void> {
  const namesake = withoutExtension(free);
  const isOthers = pair
    ? await hasSignatureBeside(namesake)
    : document && namesake !== document && (await isTaken(namesake));
  if (isOthers) throw Object.assign(new Error('The name belongs to another document'), { code: 'EEXIST' });
  const signature = [part, free] as const;
  await renameAllNoReplace(pair ? [[pair, namesake], signature] : [signature]);
}
