import { dirname } from 'node:path';
import type { ResultFileInfo } from '../../types/processing';
import { encryptFile } from '../crypto/encryptFile';
import { getFileInfo } from '../files';
import { reporting } from '../report';
import type { Batch } from './Batch';
import { archiveAsSigned } from './originals';
import { folderFor, type Job, journalStep, type Made, pathsOf, stepOf } from './steps';

/** Encrypts what signing made of a file, or the file itself. */
export async function encryptStep(batch: Batch, job: Job, signed: Made): Promise<Made> {
  const { filePath, encryptParams } = job.request;
  const source = await archivePair(batch, job, signed);
  const { files } = await reporting(stepOf('Шифрование', `Не удалось зашифровать файл ${filePath}`), () =>
    encryptFile({
      certPkiObjects: batch.recipients,
      filePath: source[0]?.path ?? filePath,
      selectedPath: folderFor(batch, job.request),
      encryptParams,
      deleteSourceFiles: batch.isDeleting,
      signOperation: batch.sign,
    }),
  );
  const { name, path } = files[0]!;
  journalStep({ operation: 'Шифрование', title: name, text: `${filePath} → ${path}` });
  return { ...signed, files: [...source, ...files], main: path };
}

/** A detached signature is of use only together with its document, and one file can be encrypted. */
async function archivePair(
  batch: Batch,
  { workDir }: Job,
  { files }: Made,
): Promise<readonly ResultFileInfo[]> {
  const documents = files.filter(({ isOriginalFile }) => isOriginalFile);
  if (batch.isEachArchived || documents.length === 0) return files;
  return reporting(stepOf('Архивирование', 'Не удалось выполнить архивирование'), async () => {
    const folder = (batch.isDeleting && workDir) || dirname(batch.settings.filePath);
    return [await getFileInfo(await archiveAsSigned(pathsOf(files), documents, folder)), ...files];
  });
}
