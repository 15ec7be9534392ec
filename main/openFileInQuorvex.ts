/*
 * Reads the details of all given paths at once, reports the ones that fail, and sends the rest to
 * the page in a single message, split into two lists by file name.
 */
import { getFileInfo, hasSignatureExtension, isFileArchived, isFileEncrypted } from '../src/backend/files';
import { reportEverywhere } from '../src/backend/report';
import type { FileInfo } from '../src/types/fileInfo';
import type { Application } from './Application';
import { sendToPage } from './Application';

const READING = { functionName: 'openFileInQuorvex', title: 'Не удалось открыть файл', service: 'Документы' };

/**
 * Looks at the name alone, and one match is enough. The two filters below use it in opposite ways,
 * so each file lands in exactly one list.
 */
const isToTakeApart = ({ name }: FileInfo): boolean =>
  hasSignatureExtension(name) || isFileEncrypted(name) || isFileArchived(name);

/** Sorts files that the system hands over into those to sign and those to verify, and opens their screens. */
export async function openFileInQuorvex(app: Application, filesPath: readonly string[]): Promise<void> {
  if (filesPath.length === 0 || !app.mainWindow) return;
  // `allSettled` keeps one unreadable file from discarding the others: with three paths and one
  // failure, two files still reach the page.
  const read = await Promise.allSettled(filesPath.map((path) => getFileInfo(path)));
  const files = read.flatMap((result) => (result.status === 'fulfilled' ? [result.value] : []));
  for (const result of read) {
    if (result.status === 'rejected') reportEverywhere(app.router.pushToPage, result.reason, READING);
  }
  // Sent even when every read has failed, and then both lists are empty.
  sendToPage(app, 'filesOpened', {
    uploadedProcessFiles: files.filter((file) => !isToTakeApart(file)),
    uploadedReverseProcessFiles: files.filter(isToTakeApart),
  });
}
