import { mkdir, mkdtemp } from 'node:fs/promises';
import { basename, dirname, extname, join, sep } from 'node:path';
import { TEMP_DIR } from '../../constants/paths';
import type { ErrorMsg, ServiceResult } from '../../types/errors';
import type { ResultFileInfo } from '../../types/processing';
import { asErrorMsg, failure } from '../failure';
import {
  getFileInfo,
  isDirectory,
  isFileArchived,
  isFileEncrypted,
  moveCounterBeforeExtensions,
  tempSubfolder,
} from '../files';
import { decryptFile } from './decryptFile';
import { isSignature } from './isSignature';
import { IS_DETACHED, unsignFile } from './unsignFile';
import { unzip } from './unzip';

/**
 * Removes signatures and decrypts files, all layers or only one (`executeOnce`), and unpacks archives if `unzipNeeded` is set.
 * Saves the content in the subfolder `tabDirName` of the temp folder. Returns each file, followed by its content. Never rejects.
 */
export async function reverseProcess(
  files: readonly string[],
  tabDirName: string,
  unzipNeeded: boolean,
  executeOnce: boolean,
): Promise<Required<ServiceResult<ResultFileInfo[]>>> {
  const data: ResultFileInfo[] = [];
  const errorMsgs: ErrorMsg[] = [];
  for (const path of files) {
    try {
      if (await isDirectory(path)) continue;
      const folder = tabDirName ? tempSubfolder(tabDirName) : TEMP_DIR;
      const content = await takeApart(path, folder, executeOnce, data);
      if (unzipNeeded && isFileArchived(content)) await unpack(content, folder, data);
      else data.push({ ...(await getFileInfo(content)), isFinal: true });
    } catch (error) {
      const title = 'Не удалось выполнить обратную операцию ';
      errorMsgs.push(asErrorMsg(error, 'reverseProcess', { title }));
    }
  }
  return { data, errorMsgs };
}

/**
 * Returns a folder for the content of a file. Each file that the user has chosen gets its own, or else a detached signature from
 * one file could be checked against a document from another. Files from the same archive stay together.
 */
async function makeFolder(source: string, tabFolder: string): Promise<string> {
  if (!isFileArchived(source) && source.startsWith(tabFolder + sep)) return dirname(source);
  await mkdir(tabFolder, { recursive: true, mode: 0o700 });
  return mkdtemp(join(tabFolder, 'from-'));
}

/**
 * Removes the signatures and the encryption around a file, or only the outermost one (`executeOnce`), and returns the path of the
 * content. Adds the signed and encrypted files to `found`.
 */
async function takeApart(
  path: string,
  folder: string,
  executeOnce: boolean,
  found: ResultFileInfo[],
): Promise<string> {
  let inHand = path;
  while (isFileEncrypted(inHand) || (await isSignature(inHand))) {
    const info = await getFileInfo(inHand);
    found.push(info);
    const target = join(await makeFolder(inHand, folder), nameInside(inHand));
    inHand = await (isFileEncrypted(inHand) ? decryptFile(inHand, target) : unsignFile(inHand, target));
    if (inHand === IS_DETACHED) {
      found.splice(-1, 1, { ...info, isFinal: true });
      const title = `Нельзя снять откреплённую подпись с файла ${basename(path)}`;
      throw failure({ title, text: 'reverseProcess' });
    }
    if (executeOnce) break;
  }
  return inHand;
}

/**
 * "договор.pdf.sig" contains "договор.pdf", and the second download "договор.pdf (1).sig" contains "договор (1).pdf". For
 * "...sig", the result would be "..", which is a folder, so the dots are replaced.
 */
function nameInside(path: string): string {
  const name = moveCounterBeforeExtensions(basename(path, extname(path)));
  return /^\.+$/.test(name) ? name.replaceAll('.', '-') : name;
}

/** Adds the files to `found` in a callback, because `unzip` throws if some are damaged. The others are returned all the same. */
async function unpack(archive: string, folder: string, found: ResultFileInfo[]): Promise<void> {
  found.push(await getFileInfo(archive));
  await unzip(
    archive,
    await makeFolder(archive, folder),
    async (path) => void found.push(await getFileInfo(path)),
  );
}
