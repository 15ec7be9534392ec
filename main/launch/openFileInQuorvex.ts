import { droppedFiles } from '../../src/backend/droppedFiles';
import { hasSignatureExtension, isFileArchived, isFileEncrypted } from '../../src/backend/files';
import { reportEverywhere } from '../../src/backend/report';
import { SECTION } from '../../src/constants/sections';
import type { FileInfo } from '../../src/types/fileInfo';
import type { Application } from '../Application';
import { sendToPage } from '../Application';
import { readFileInfos } from '../files/readFileInfos';

const READING = {
  functionName: 'openFileInQuorvex',
  title: 'Не удалось открыть файл',
  service: SECTION.documents,
};

const needsReverseProcessing = ({ name }: FileInfo): boolean =>
  hasSignatureExtension(name) || isFileEncrypted(name) || isFileArchived(name);

/**
 * Sends files that the user opened outside the program to the page, separated into those to sign and those to verify, decrypt or
 * unpack. A folder is replaced by all files in it.
 */
export async function openFileInQuorvex(app: Application, filesPath: readonly string[]): Promise<void> {
  if (filesPath.length === 0 || !app.mainWindow) return;
  const { files: paths, errorMsgs } = await droppedFiles(filesPath);
  const { files, failures } = await readFileInfos([...paths]);
  for (const failure of [...errorMsgs, ...failures])
    reportEverywhere(app.router.pushToPage, failure, READING);
  sendToPage(app, 'filesOpened', {
    uploadedProcessFiles: files.filter((file) => !needsReverseProcessing(file)),
    uploadedReverseProcessFiles: files.filter(needsReverseProcessing),
  });
}
