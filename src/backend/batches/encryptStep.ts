import { dirname } from 'node:path';
import type { ProcessFileRequest } from '../../types/batches';
import type { StepResult } from '../../types/processing';
import { encryptFile } from '../crypto/encryptFile';
import { getFileInfo } from '../files';
import { reporting } from '../report';
import type { Batch } from './Batch';
import { archiveAsSigned } from './originals';
import { folderFor, journalStep, type Made, pathsOf, stepOf } from './steps';

/** Encrypts what signing made of a file, or the file itself. */
export async function encryptStep(batch: Batch, request: ProcessFileRequest, signed: Made): Promise<Made> {
  const { filePath, encryptParams } = request;
  const source = await archivePair(batch, signed);
  const encrypting = stepOf('Шифрование', `Не удалось зашифровать файл ${filePath}`);
  const { files, toDelete } = await reporting(encrypting, () =>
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
  const documents = files.filter(({ isOriginalFile }) => isOriginalFile);
  if (batch.isEachArchived || documents.length === 0) return signed;
  return reporting(stepOf('Архивирование', 'Не удалось выполнить архивирование'), async () => {
    const folder = dirname(batch.settings.filePath);
    const archive = await archiveAsSigned(pathsOf(files), documents, folder);
    return { files: [await getFileInfo(archive), ...files], toDelete: [...toDelete, ...pathsOf(files)] };
  });
}
