import { lstat, readdir, stat } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { ONE_DAY } from '../../../constants';
import { isRecent } from '../../../shared/isRecent';
import { messageOf } from '../../failure';
import { isNotFoundError } from '../../files';
import { dataBase } from '../../singletons';

export interface WatchedFile {
  readonly path: string;
  readonly name: string;
  /** In bytes. */
  readonly size: number;
  /** Modification time, in ms since 1970. */
  readonly modified: number;
}

/**
 * Files that are never sent: system files, lock files of open documents, and unfinished downloads. Also hidden files, because
 * some programs copy into a hidden file first and leave it behind if they are interrupted.
 */
const IGNORED =
  /^(\..*|Thumbs\.db|desktop\.ini|~\$.*)$|\.(crdownload|download|filepart|part|partial|temp|tmp)$/is;

/**
 * Returns undefined if there is no regular file. Links are not followed, because they may lead to secrets, such as the program's
 * keys.
 */
async function statFile(path: string): Promise<WatchedFile | undefined> {
  try {
    const found = await lstat(path);
    return found.isFile()
      ? { path, name: basename(path), size: found.size, modified: found.mtimeMs }
      : undefined;
  } catch (error) {
    if (isNotFoundError(error)) return undefined;
    throw error;
  }
}

type Seen = Pick<WatchedFile, 'path' | 'size' | 'modified'>;

const isSame = (seen: Seen, now?: WatchedFile): boolean =>
  seen.size === now?.size && seen.modified === now.modified;

/**
 * Returns false if the file is deleted or has changed. Rejects if its folder or drive is not there, as the file may still exist
 * then.
 */
export async function isStillThere(seen: Seen): Promise<boolean> {
  const now = await statFile(seen.path);
  const folder = dirname(seen.path);
  if (!now && (await dataBase.isWatchedDriveDisconnected(folder)))
    throw new Error(`Диск с папкой ${folder} не подключён`);
  return isSame(seen, now);
}

interface Listed {
  readonly files: readonly WatchedFile[];
  /** One text for each file that cannot be sent because it is a link, cannot be read, or has a name that is not in UTF-8. */
  readonly obstacles: readonly string[];
}

export async function listFiles(folder: string): Promise<Listed> {
  const [files, obstacles]: [WatchedFile[], string[]] = [[], []];
  for (const name of await readdir(folder)) {
    if (IGNORED.test(name)) continue;
    try {
      const file = await statFile(join(folder, name));
      if (file) files.push(file);
      else if (name.includes('\ufffd'))
        throw new Error('его имя записано в другой кодировке, переименуйте его');
      else if (await isLinkToFile(join(folder, name)))
        throw new Error('это ссылка на файл в другом месте, скопируйте в папку сам файл');
    } catch (error) {
      // If the folder itself cannot be read, reject once instead of reporting each file.
      await stat(`${folder}/.`);
      obstacles.push(`Файл "${name}" не отправлен: ${messageOf(error)}`);
    }
  }
  return { files, obstacles };
}

/** Returns false for links to folders, which are ignored like folders. */
async function isLinkToFile(path: string): Promise<boolean> {
  const isLink = await lstat(path).then(
    (found) => found.isSymbolicLink(),
    () => false,
  );
  return isLink && !(await stat(path).catch(() => undefined))?.isDirectory();
}

/** How long a program may pause while it writes a file. A scanner pauses between two pages. */
export const SETTLING_MS = 60_000;

/**
 * Files that were modified within this time may still be incomplete. It is a whole day, because network drives may have a slow
 * clock or report times of another time zone.
 */
const CLOCKS_DIFFER_MS = ONE_DAY;

/** Whether a program may still be writing the file. */
export const isFresh = ({ modified }: WatchedFile): boolean => isRecent(modified, CLOCKS_DIFFER_MS);

/** Returns the files that have not changed since they were listed. */
export async function filterUnchangedFiles(
  folder: string,
  files: readonly WatchedFile[],
): Promise<readonly WatchedFile[]> {
  const now = new Map((await listFiles(folder)).files.map((file) => [file.name, file]));
  return files.filter((file) => isSame(file, now.get(file.name)));
}
