import { basename, dirname, extname } from 'node:path';
import type { ProcessFileRequest } from '../../types/batches';
import type { ErrorMsg } from '../../types/errors';
import type { FileInfo } from '../../types/fileInfo';
import type { ResultFileInfo, StepResult } from '../../types/processing';
import { archiveFiles } from '../crypto/archiveFiles';
import { encryptFile } from '../crypto/encryptFile';
import { signFile } from '../crypto/signFile';
import { stampToFile } from '../crypto/stampToFile';
import { failure } from '../failure';
import { copyFilePromise, getFileInfo, isFileExistsAndReadable } from '../files';
import { type Batch, isResultAnArchive } from './Batch';
import { inTurn } from './sideBySide';
import { inOperation, journalStep } from './steps';

/** What became of one file of a batch. */
export interface FileOutcome {
  /** What the page is to list; nothing for a file that has failed. */
  readonly files?: readonly ResultFileInfo[];
  readonly error?: ErrorMsg;
  /** The file is only missing from the batch's archive: the others go into it all the same. */
  readonly isLeftOut?: boolean;
  /** The file itself, when it goes into the batch's archive as it is. */
  readonly source?: FileInfo;
  readonly toArchive: readonly string[];
  /** Not wanted any more once all that was made of the file is on the disk, the batch's archive included. */
  readonly toDelete: readonly string[];
}

/** Gives the power of attorney and its signatures as they lie with the results in a folder. */
type CarryAttorney = (folder: string) => Promise<readonly ResultFileInfo[]>;

interface Made extends StepResult {
  /** The file that all was done for: the signature, its archive or the encrypted file. */
  readonly main?: string;
}

export const failed = (error: ErrorMsg): FileOutcome => ({ error, toArchive: [], toDelete: [] });

/** Carries one file through the operations of its batch. Never fails, and deletes nothing. */
export async function processOneFile(
  batch: Batch,
  carryAttorney: CarryAttorney,
  request: ProcessFileRequest,
): Promise<FileOutcome> {
  try {
    if (batch.archiving && !batch.sign) return await takeSource(batch, request.filePath);
    const signed = batch.sign ? await sign(batch, carryAttorney, request) : { files: [], toDelete: [] };
    const made = batch.encrypt && !batch.archiving ? await encrypt(batch, request, signed) : signed;
    const toArchive = batch.archiving ? filesForArchive(batch, made.files) : [];
    const outcome = {
      files: batch.isDeleting ? made.files.filter(({ isFinal, isMCHD }) => isFinal || isMCHD) : made.files,
      toArchive,
      toDelete: batch.isDeleting && isSignatureSound(made.files) ? [...made.toDelete, ...toArchive] : [],
    };
    return batch.pathCopy && !batch.archiving ? await copyResults(batch, made, outcome) : outcome;
  } catch (error) {
    return failed(error as ErrorMsg);
  }
}

/** Without signing, the archive of the batch takes the files as they are. */
async function takeSource(batch: Batch, filePath: string): Promise<FileOutcome> {
  if (await isFileExistsAndReadable(filePath)) {
    const toDelete = batch.isDeleting ? [filePath] : [];
    return { files: [], source: await getFileInfo(filePath), toArchive: [filePath], toDelete };
  }
  const about = { service: 'Документы', operation: 'Архивирование', text: 'processFile' };
  const error = failure({ ...about, title: `Нет доступа к файлу ${filePath}` });
  return { ...failed(error), files: [], isLeftOut: true };
}

/** Each stamped document is held in memory whole. */
const stampInTurn = inTurn(() => 'stamp', stampToFile);

const folderFor = (batch: Batch, { filePath }: ProcessFileRequest): string =>
  batch.selectedPath || dirname(filePath);

async function sign(batch: Batch, carryAttorney: CarryAttorney, request: ProcessFileRequest): Promise<Made> {
  const { filePath, signParams, isAddStampToPdf, imageArea } = request;
  const made = await inOperation('Подпись', `Не удалось подписать файл ${basename(filePath)}`, async () => {
    const isOnTheWay = batch.archiving || batch.encrypt || batch.isEachArchived;
    const { files, toDelete } = await signFile({
      certPkiObject: batch.signer!,
      filePath,
      selectedPath: batch.selectedPath,
      signParams,
      deleteSourceFiles: batch.isDeleting,
      willBeEncryptAfterSign: batch.encrypt && !batch.archiving,
      tmpDirPath: isOnTheWay ? batch.tmpDir : undefined,
      isResultAnArchive: isResultAnArchive(batch),
    });
    const all = [...files, ...(await carryAttorney(folderFor(batch, request)))];
    if (isAddStampToPdf && extname(filePath) === '.pdf') {
      const title = `Ошибка при проставлении штампа в документ ${filePath}`;
      const stamp = () => stampInTurn({ filePath, pdfArbitraryArea: imageArea });
      all.push({ ...(await getFileInfo(await inOperation('Подпись', title, stamp))), isFinal: true });
    }
    return batch.isEachArchived ? archiveSigned(batch, request, all, toDelete) : { files: all, toDelete };
  });
  const main = made.files[0]!;
  journalStep({
    operation: 'Подпись',
    title: main.name,
    text: `${filePath} → ${main.path}`,
    certificate: batch.settings.signCert?.subjectName,
  });
  return { ...made, main: main.path };
}

const pathsOf = (files: readonly ResultFileInfo[]): string[] => files.map(({ path }) => path);

async function archiveSigned(
  batch: Batch,
  request: ProcessFileRequest,
  files: readonly ResultFileInfo[],
  toDelete: readonly string[],
): Promise<StepResult> {
  const folder = (batch.archiving && batch.tmpDir) || folderFor(batch, request);
  const archive = await getFileInfo(await archiveFiles(pathsOf(files), folder, true));
  return {
    files: [
      { ...archive, isFinal: batch.archiving || !batch.encrypt },
      ...files.map((file) => ({ ...file, isFinal: false })),
    ],
    toDelete: [...toDelete, ...pathsOf(files)],
  };
}

async function encrypt(batch: Batch, request: ProcessFileRequest, signed: Made): Promise<Made> {
  const { filePath, encryptParams } = request;
  const source = await archivePair(batch, signed);
  const { files, toDelete } = await inOperation('Шифрование', `Не удалось зашифровать файл ${filePath}`, () =>
    encryptFile({
      certPkiObjects: batch.recipients,
      filePath: source.files[0]?.path ?? filePath,
      selectedPath: folderFor(batch, request),
      encryptParams,
      deleteSourceFiles: batch.isDeleting,
      signOperation: batch.sign,
    }),
  );
  const { name, path } = files[0]!;
  journalStep({ operation: 'Шифрование', title: name, text: `${filePath} → ${path}` });
  return { files: [...source.files, ...files], toDelete: [...source.toDelete, ...toDelete], main: path };
}

/** A detached signature is of use only together with its document, and one file can be encrypted. */
async function archivePair(batch: Batch, signed: StepResult): Promise<StepResult> {
  const { files, toDelete } = signed;
  if (batch.isEachArchived || !files.some(({ isOriginalFile }) => isOriginalFile)) return signed;
  return inOperation('Архивирование', 'Не удалось выполнить архивирование', async () => {
    const archive = await archiveFiles(pathsOf(files), dirname(batch.settings.filePath));
    return { files: [await getFileInfo(archive), ...files], toDelete: [...toDelete, ...pathsOf(files)] };
  });
}

const filesForArchive = (batch: Batch, files: readonly ResultFileInfo[]): string[] =>
  pathsOf(
    files.filter(({ isFinal, isOriginalFile }) => isFinal || (isOriginalFile && !batch.isEachArchived)),
  );

/** No document is given up for a signature that does not hold. */
const isSignatureSound = (files: readonly ResultFileInfo[]): boolean =>
  files.every(({ signProps }) => signProps === undefined || signProps.at(-1)?.isValidSign === true);

async function copyResults(
  batch: Batch,
  { main }: Made,
  outcome: FileOutcome & { readonly files: readonly ResultFileInfo[] },
): Promise<FileOutcome> {
  const original = batch.isEachArchived
    ? undefined
    : outcome.files.find(({ isOriginalFile }) => isOriginalFile);
  const files = [...outcome.files];
  try {
    for (const path of [main, original?.path]) {
      if (!path) continue;
      const copy = () => copyFilePromise(path, batch.pathCopy);
      files.push(
        await getFileInfo(await inOperation('Копирование', `Не удалось скопировать файл ${path}`, copy)),
      );
    }
    return { ...outcome, files };
  } catch (error) {
    return { ...outcome, files, error: error as ErrorMsg, toDelete: [] };
  }
}
