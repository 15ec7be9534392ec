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
  giveNames,
  hasSignatureBeside,
  isTaken,
  statIfExists,
  documentNameFor,
  notAsConfirmed,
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

export interface SignOrder {
  /** The signer's certificate. */
  readonly certPkiObject: pki.Certificate;
  readonly filePath: string;
  /** Folder of the results; beside the source when empty. */
  readonly selectedPath: string;
  readonly signParams: SignParams;
  /** The file, or the document of a detached signature, as the user has agreed to it. */
  readonly confirmed?: FileFacts;
  readonly deleteSourceFiles: boolean;
  /** The signature is only a step on the way to an encrypted file. */
  readonly willBeEncryptAfterSign: boolean;
  /** Folder for the signature alone, when it goes into an archive or is encrypted. */
  readonly tmpDirPath?: string;
  readonly isResultAnArchive: boolean;
  /** Of the run that the file belongs to. */
  readonly services?: ServiceCircuitBreaker;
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
  const { filePath, signParams } = order;
  try {
    expectProvider();
    // Of two people who add theirs to one file at the same moment, one would lose the signature.
    const { prepared, signature, copy } =
      resolve(targetOf(order)) === resolve(filePath) && (await isSignature(filePath))
        ? await whileLocked(
            filePath,
            async (expectLocked) => signAndSave(order, { noted: await getFileInfo(filePath), expectLocked }),
            order.services?.stop,
          )
        : await signAndSave(order);
    // The source may be written on from now on, or go; its copy stays beside the signature.
    const document = copy ?? prepared.document;
    const { signProps, remark } = await checkSaved(signature, document, order);

    // The batch deletes the source at its end, not this function; but one that will go is no result. The new signer stands last.
    const isSourceUnwanted =
      order.deleteSourceFiles &&
      signParams.signType !== 'detached' &&
      signature !== filePath &&
      signProps?.at(-1)?.isValidSign === true;
    const files: ResultFileInfo[] = [
      { ...(await getFileInfo(signature)), signProps, isFinal: !order.willBeEncryptAfterSign },
    ];
    // The copy beside a signature goes with it: listed as well, the source would be sent twice.
    const source = prepared.isCosigned || isSourceUnwanted ? undefined : filePath;
    const other = document ?? source;
    // Somebody may have deleted it since: the signature is made all the same.
    const found = other && (order.tmpDirPath ? await getFileInfo(other) : await statIfExists(other));
    if (found) files.push({ ...found, isOriginalFile: document !== undefined });
    return { files, remark };
  } catch (error) {
    throw asErrorMsg(error, 'signFile', { title: `Не удалось подписать файл ${basename(filePath)}` });
  }
}

/** A signature that gives way to the same one with a further signer. */
interface Replaced {
  /** As it was before it was read. */
  readonly noted: FileFacts;
  readonly expectLocked: () => Promise<void>;
}

async function signAndSave(order: SignOrder, old?: Replaced) {
  const { certPkiObject, filePath, signParams } = order;
  const prepared = await prepare(filePath, signParams);
  await signAsyncPromise(prepared.signedData, certPkiObject, filePath, order.services);
  // The document has been read by now, but no signature is written yet.
  await expectConfirmed(order.confirmed);
  const compared = prepared.isCosigned ? await expectOneText(prepared) : undefined;
  // While others held the lock, a document may have taken the place of a signature: that one stays.
  if (!old || !prepared.isCosigned) return { prepared, ...(await save(prepared, order, compared)) };
  const write = async (part: string): Promise<void> => {
    await saveAsyncPromise(prepared.signedData, prepared.encoding, part, filePath);
    await old.expectLocked();
  };
  // Other programs add signatures and synchronise folders without asking for the lock.
  await replaceUnchanged(old.noted, write, 'Файл изменился во время подписания, подпишите его ещё раз');
  return { prepared, signature: filePath, copy: undefined };
}

/** Where a further signature of a file goes. */
const targetOf = ({ tmpDirPath, selectedPath, filePath }: SignOrder): string =>
  join(tmpDirPath || selectedPath || dirname(filePath), basename(filePath));

/**
 * A signature that lies with the user already is made, even when nobody can tell what it is worth: whoever heard of a failure
 * would sign once more.
 */
async function checkSaved(
  signature: string,
  document: string | undefined,
  { filePath, tmpDirPath }: SignOrder,
): Promise<Pick<ResultFileInfo, 'signProps'> & Pick<StepResult, 'remark'>> {
  try {
    const signProps = await getSignProps(signature, filePath, document ?? filePath);
    const { isValidSign, reason: text } = signProps.at(-1)!;
    if (isValidSign) return { signProps };
    // Somebody has written into the document meanwhile.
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
  // The file keeps the encoding that the first signer chose.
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

/** Others may have signed the file since the user has seen it, but its document has to be the same. */
async function expectContent(signedData: cms.SignedData, filePath: string, digest: string): Promise<void> {
  const signer = membersOf(signedData.signers()).find(({ contentDigest }) => contentDigest === digest);
  const { isValid } = signer
    ? await verifyAsyncPromise(signedData, filePath, undefined, signer)
    : { isValid: false };
  if (!isValid) throw notAsConfirmed();
}

/**
 * A further signer of another text would spoil a detached signature: no document exists for which all its signatures hold. Gives the
 * document as it was when it was compared with them. Whatever else is wrong with the others' does not concern the new one.
 */
async function expectOneText({ signedData, document }: Prepared): Promise<FileFacts | undefined> {
  const compared = document === undefined ? undefined : await getFileInfo(document);
  if (compared && !(await signedData.isContentOfAll())) {
    throw new Error(whyBroken({ state: 'broken', reason: 'contentChanged' }));
  }
  return compared;
}

/** Writes the signature and, in a folder of its own, a copy of the document beside it: both, or neither. */
async function save(
  { signedData, encoding, isCosigned, document }: Prepared,
  order: SignOrder,
  compared: FileFacts | undefined,
): Promise<{ signature: string; copy?: string }> {
  const { filePath, selectedPath, isResultAnArchive, willBeEncryptAfterSign, signParams } = order;
  const target = isCosigned ? targetOf(order) : `${targetOf(order)}.${extensionOf(signParams)}`;
  const isCopied =
    document !== undefined &&
    selectedPath !== '' &&
    !isResultAnArchive &&
    // The encrypted archive holds it: nobody wants it readable beside that.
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
    // After a power cut, a signature that its user was told of would be an empty file.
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

/** Web services name it, too: it must not lead into another folder. */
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
  /** The signature. */
  readonly part: string;
  /** The copy of its document that is to lie beside it. */
  readonly pair?: string;
  readonly document?: string;
}

/** A detached signature is later checked against the file of its name: no other one may stand there. */
async function nameSignature({ part, pair, document }: Complete, free: string): Promise<void> {
  const namesake = withoutExtension(free);
  const isOthers = pair
    ? await hasSignatureBeside(namesake)
    : document && namesake !== document && (await isTaken(namesake));
  if (isOthers) throw Object.assign(new Error('The name belongs to another document'), { code: 'EEXIST' });
  const signature = [part, free] as const;
  await giveNames(pair ? [[pair, namesake], signature] : [signature]);
}
