import { basename, extname, resolve } from 'node:path';
import { isPdfExtension } from '../../shared/files/extensions';
import { isPast } from '../../shared/text/isPast';
import type { ErrorMsg } from '../../types/errors';
import type { ResultFileInfo } from '../../types/processing';
import { signFile, type SignFileOptions } from '../crypto/signFile';
import { stampToFile } from '../crypto/stampToFile';
import { removeQuietly, expectUnchanged, getFileInfo, isInTempFolder } from '../files';
import { isErrorMsg } from '../failure';
import { report, reporting } from '../report';
import type { CopyAttorney } from './attorneyCopier';
import { type Batch, isResultAnArchive } from './Batch';
import { archiveSignedDocuments } from './archiveSignedDocuments';
import { serializeByKey } from '../concurrency';
import {
  folderFor,
  type Job,
  journalStep,
  type StepOutput,
  pathsOf,
  withResultFolderCheck,
  stepOf,
} from './steps';

/**
 * Signs the same file only once at a time. If it already is a signature, the new one is added to it, and two at the same time
 * would overwrite each other.
 */
const signInTurn = serializeByKey(({ filePath }: SignFileOptions) => resolve(filePath), signFile);

const isRefused = (error: unknown): boolean =>
  ['EACCES', 'EPERM', 'EROFS'].includes((error as NodeJS.ErrnoException).code!);

/** Signs one file. The first of the returned files is the signature, or the archive that contains it. */
export async function signStep(
  batch: Batch,
  copyAttorney: CopyAttorney,
  { request, workDir }: Job,
): Promise<StepOutput> {
  const { filePath, signParams, confirmed, isAddStampToPdf, imageArea = batch.settings.imageArea } = request;
  let remark: ErrorMsg | undefined;
  const task = stepOf('Подпись', `Не удалось подписать файл ${basename(filePath)}`);
  const sign = async () => {
    if (!batch.hasSignerExpired && isPast(batch.signer!.notAfter)) {
      throw new Error('Срок действия сертификата подписи истёк во время операции');
    }
    // Must come first: if this failed after signing, the user would sign the file again.
    const attorney = await copyAttorney(folderFor(batch, request));
    const { files, remark: doubt } = await signInTurn({
      certPkiObject: batch.signer!,
      filePath,
      selectedPath: batch.selectedPath,
      signParams,
      confirmed,
      deleteSourceFiles: batch.isDeleting,
      willBeEncryptAfterSign: batch.encrypt && !batch.archiving,
      tmpDirPath: workDir,
      isResultAnArchive: isResultAnArchive(batch),
      services: batch.services,
    });
    remark = doubt && report(doubt, task);
    const all = [...files, ...attorney];
    if (isAddStampToPdf && isPdfExtension(extname(filePath))) {
      // The batch does not delete the source file if there is any error or remark, so the message says that the file remains.
      const lack = batch.isDeleting
        ? 'исходный файл не удалён: не создана печатная форма'
        : 'не создана только печатная форма';
      const title = `Документ подписан, ${lack}: ${basename(filePath)}`;
      // The stamped copy is saved beside the source file, unless that will be deleted. A temporary folder is deleted as a whole,
      // and if the source file is deleted after encryption, no readable copy may remain.
      const isSourceGoing = batch.isDeleting || isInTempFolder(filePath);
      const elsewhere = (batch.encrypt ? workDir : batch.selectedPath) || undefined;
      const stampInto = (folder?: string) => stampToFile({ filePath, pdfArbitraryArea: imageArea, folder });
      const stamp = async () => {
        const copy = await stampInto(isSourceGoing ? elsewhere : undefined).catch((error: unknown) => {
          // The drive of the source may be read-only.
          if (elsewhere && isRefused(error)) return stampInto(elsewhere);
          throw error;
        });
        try {
          if (confirmed) await expectUnchanged(confirmed);
          return await getFileInfo(copy);
        } catch (error) {
          await removeQuietly(copy);
          throw error;
        }
      };
      const withTitle = (error: unknown): never => {
        if (!isErrorMsg(error)) throw error;
        const cause = [error.title, error.text].filter((words) => words && words !== title);
        throw { ...error, title, text: cause.join(': ') };
      };
      await reporting(stepOf('Подпись', title), () => stamp().catch(withTitle)).then(
        (copy) => all.push({ ...copy, isFinal: true }),
        // Only a remark, because the document is signed. After an error, the user would sign it again.
        (error: ErrorMsg) => (remark = error),
      );
    }
    if (!batch.isEachArchived) return all;
    const isOnTheWay = batch.archiving || batch.encrypt;
    return archiveSigned(batch, all, (isOnTheWay && workDir) || folderFor(batch, request));
  };
  const files = await reporting(task, () => withResultFolderCheck(batch, sign));
  const main = files[0]!;
  journalStep({
    operation: 'Подпись',
    title: main.name,
    text: `${filePath} → ${main.path}`,
    certificate: batch.settings.signCert?.subjectName,
  });
  return { files, main: main.path, remark };
}

async function archiveSigned(
  batch: Batch,
  files: readonly ResultFileInfo[],
  folder: string,
): Promise<ResultFileInfo[]> {
  const documents = files.filter(({ isOriginalFile, isMCHD }) => isOriginalFile || isMCHD);
  const archive = await archiveSignedDocuments(pathsOf(files), documents, folder, {
    isNamedAfterFirst: true,
  });
  return [
    { ...(await getFileInfo(archive)), isFinal: batch.archiving || !batch.encrypt },
    ...files.map((file) => ({ ...file, isFinal: false })),
  ];
}
