import { basename, dirname, join } from 'node:path';
import type { ErrorMsg } from '../../types/errors';
import type { ResultFileInfo } from '../../types/processing';
import { encryptFile, type EncryptFileOptions } from '../crypto/encryptFile';
import {
  removeQuietly,
  getFileInfo,
  renameAllNoReplace,
  renameUnsignedNoReplace,
  isInTempFolder,
  partialPathFor,
} from '../files';
import { reporting } from '../report';
import type { Batch } from './Batch';
import { archiveSignedDocuments } from './archiveSignedDocuments';
import {
  folderFor,
  type Job,
  journalStep,
  type StepOutput,
  pathsOf,
  withResultFolderCheck,
  stepOf,
} from './steps';

/** Encrypts the result of signing, or the file itself if it was not signed. */
export async function encryptStep(batch: Batch, job: Job, signed: StepOutput): Promise<StepOutput> {
  const { filePath } = job.request;
  // A detached signature is encrypted in one archive with its document. With `isDetachedSignAndEncrypt`, an archive is also
  // needed if only a power of attorney belongs to the signature, because it is saved nowhere else.
  const isPair =
    !batch.isEachArchived &&
    signed.files.some(
      ({ isOriginalFile, isMCHD }) => isOriginalFile || (isMCHD && batch.isDetachedSignAndEncrypt),
    );
  const { encrypted, archive = [] } = isPair
    ? await encryptPair(batch, job, signed.files)
    : { encrypted: await encrypt(batch, job, { path: signed.files[0]?.path ?? filePath }) };
  const [{ name, path }] = encrypted as [ResultFileInfo];
  journalStep({ operation: 'Шифрование', title: name, text: `${filePath} → ${path}` });

  // `isFinal` is true only for the PDF with the printed stamp. The signature is an intermediate file, because it is encrypted.
  const copies = signed.files.filter(({ isFinal }) => isFinal);
  const others = [...archive, ...signed.files.filter(({ isFinal }) => !isFinal)];
  if (!batch.isDeleting && !copies.some((copy) => isInTempFolder(copy.path))) {
    return { ...signed, files: [...others, ...encrypted, ...copies], main: path };
  }
  // The PDF with the printed stamp must not remain unencrypted, or be lost with a temporary folder. So it is encrypted too,
  // unless it is already in the encrypted archive (`isPair`).
  let { remark } = signed;
  for (const copy of isPair ? [] : copies) {
    try {
      encrypted.push(...(await encrypt(batch, job, copy)));
    } catch (error) {
      // Not thrown, because the document itself is encrypted and must be listed.
      const title = `Документ зашифрован, исходный файл не удалён: не зашифрована печатная форма: ${basename(filePath)}`;
      remark ??= { ...(error as ErrorMsg), title };
    }
  }
  const readable = copies.map((copy) => ({ ...copy, isFinal: false }));
  return { files: [...others, ...readable, ...encrypted], main: path, remark };
}

interface Source extends Pick<EncryptFileOptions, 'name' | 'turn' | 'give'> {
  readonly path: string;
}

function encrypt(
  batch: Batch,
  { request }: Job,
  { path, name, turn, give }: Source,
): Promise<ResultFileInfo[]> {
  const { filePath, encryptParams } = request;
  const title = `Не удалось зашифровать файл ${filePath}`;
  const work = async () => {
    const { files } = await encryptFile({
      certPkiObjects: batch.recipients,
      filePath: path,
      selectedPath: folderFor(batch, request),
      encryptParams,
      deleteSourceFiles: batch.isDeleting,
      signOperation: batch.sign,
      name,
      turn,
      give,
    }).catch((error: ErrorMsg) => {
      // The original title may name an intermediate file, which the user does not know.
      throw { ...error, title };
    });
    return [...files];
  };
  return reporting(stepOf('Шифрование', title), () => withResultFolderCheck(batch, work));
}

const ARCHIVE = 'archived.zip';

/**
 * Packs a detached signature together with its document, and encrypts the archive. All archives of a batch are called
 * "archived.zip", and are numbered in the order of the files.
 */
async function encryptPair(
  batch: Batch,
  job: Job,
  files: readonly ResultFileInfo[],
): Promise<{ encrypted: ResultFileInfo[]; archive?: ResultFileInfo[] }> {
  const task = stepOf('Архивирование', 'Не удалось выполнить архивирование');
  const part = await reporting(task, () => archivePair(batch, job, files));
  const readableOf = (path: string): string => join(dirname(part), basename(path, '.enc'));
  /**
   * Renames the plain and the encrypted archive together, so that both get the same number: "archived(1).zip" and
   * "archived(1).zip.enc".
   */
  const give = (file: string, free: string): Promise<void> =>
    renameAllNoReplace(
      [
        [part, readableOf(free)],
        [file, free],
      ],
      renameUnsignedNoReplace,
    );
  try {
    const source = { path: part, name: ARCHIVE, turn: job.turn };
    if (batch.isDeleting) return { encrypted: await encrypt(batch, job, source) };
    const encrypted = await encrypt(batch, job, { ...source, give });
    const readable = readableOf(encrypted[0]!.path);
    return { encrypted, archive: [await reporting(task, () => getFileInfo(readable))] };
  } finally {
    await removeQuietly(part);
  }
}

/**
 * Creates the archive in the folder of the document, so that nobody can read it who cannot read the document. Uses `workDir` if
 * the archive is to be deleted, or if creating it there fails, for example because the drive is read-only.
 */
async function archivePair(
  { isDeleting }: Batch,
  { request, workDir }: Job,
  files: readonly ResultFileInfo[],
): Promise<string> {
  const documents = files.filter(({ isOriginalFile, isMCHD }) => isOriginalFile || isMCHD);
  const archiveIn = async (folder: string): Promise<string> => {
    const part = await partialPathFor(join(folder, ARCHIVE));
    try {
      return await archiveSignedDocuments(pathsOf(files), documents, folder, { into: part });
    } catch (error) {
      await removeQuietly(part);
      throw error;
    }
  };
  const beside = dirname(files.find(({ isOriginalFile }) => isOriginalFile)?.path ?? request.filePath);
  return isDeleting ? archiveIn(workDir!) : archiveIn(beside).catch(() => archiveIn(workDir!));
}
