import { mkdir, mkdtemp } from 'node:fs/promises';
import { basename, dirname, extname, join, sep } from 'node:path';
import { TEMP_DIR } from '../../constants/paths';
import type { ErrorMsg, ServiceResult } from '../../types/errors';
import type { ResultFileInfo } from '../../types/processing';
import { asErrorMsg, failure } from '../failure';
import { getFileInfo, isDirectory, isFileArchived, isFileEncrypted, tempSubfolder } from '../files';
import { decryptFile } from './decryptFile';
import { isSignature } from './isSignature';
import { IS_DETACHED, unsignFile } from './unsignFile';
import { unzip } from './unzip';

/**
 * Takes signed and encrypted files apart, whole or with `executeOnce` by one step, and unpacks archives when asked.
 * What is made lies in the subfolder `tabDirName` of the temp folder. The list holds each file, followed by all that
 * came out of it. Never fails: what went wrong stands beside the list.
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
 * What comes out of a file gets a folder of its own: beside the content of another one, a detached signature would be
 * checked against a stranger's document. Only what came out of an archive together stays together.
 */
async function makeFolder(source: string, tabFolder: string): Promise<string> {
  if (!isFileArchived(source) && source.startsWith(tabFolder + sep)) return dirname(source);
  await mkdir(tabFolder, { recursive: true, mode: 0o700 });
  return mkdtemp(join(tabFolder, 'from-'));
}

/** Gives the path of what is inside; every file on the way there joins `found`. */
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

/** "договор.pdf.sig" holds "договор.pdf". What is left of "...sig" would name a folder. */
function nameInside(path: string): string {
  const name = basename(path, extname(path));
  return /^\.+$/.test(name) ? name.replaceAll('.', '-') : name;
}

/** What came out before a damaged entry is of use as well. */
async function unpack(archive: string, folder: string, found: ResultFileInfo[]): Promise<void> {
  found.push(await getFileInfo(archive));
  await unzip(
    archive,
    await makeFolder(archive, folder),
    async (path) => void found.push(await getFileInfo(path)),
  );
}
