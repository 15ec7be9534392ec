import { lstat, readdir, stat } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { ONE_DAY } from '../../../constants';
import { isRecent } from '../../../shared/isRecent';
import { messageOf } from '../../failure';
import { isGone } from '../../files';
import { dataBase } from '../../singletons';

export interface WatchedFile {
  readonly path: string;
  readonly name: string;
  /** In bytes. */
  readonly size: number;
  /** In milliseconds. */
  readonly modified: number;
}

/**
 * What systems put into folders by themselves, programs beside a document that is open, and browsers while they download. Hidden
 * files are no document either: programs that copy begin with one, and leave it when they are cut off.
 */
const NOT_MEANT =
  /^(\..*|Thumbs\.db|desktop\.ini|~\$.*)$|\.(crdownload|download|filepart|part|partial|temp|tmp)$/is;

/** Nothing for what is no file, or has gone. A link is none: what it points to is nobody's to send, such as the program's keys. */
async function lookAt(path: string): Promise<WatchedFile | undefined> {
  try {
    const found = await lstat(path);
    return found.isFile()
      ? { path, name: basename(path), size: found.size, modified: found.mtimeMs }
      : undefined;
  } catch (error) {
    if (isGone(error)) return undefined;
    throw error;
  }
}

type Seen = Pick<WatchedFile, 'path' | 'size' | 'modified'>;

const isSame = (seen: Seen, now?: WatchedFile): boolean =>
  seen.size === now?.size && seen.modified === now.modified;

/**
 * False when the file has gone, or was written anew since it was seen. Fails when its folder is away, as those of a network
 * are at times: then nobody knows.
 */
export async function isStillThere(seen: Seen): Promise<boolean> {
  const now = await lookAt(seen.path);
  const folder = dirname(seen.path);
  if (!now && (await dataBase.isDriveAway(folder))) throw new Error(`Диск с папкой ${folder} не подключён`);
  return isSame(seen, now);
}

interface Listed {
  readonly files: readonly WatchedFile[];
  /** Why others cannot be sent: they are links, or the disk does not read them, or their names are not in UTF-8. */
  readonly obstacles: readonly string[];
}

export async function listFiles(folder: string): Promise<Listed> {
  const [files, obstacles]: [WatchedFile[], string[]] = [[], []];
  for (const name of await readdir(folder)) {
    if (NOT_MEANT.test(name)) continue;
    try {
      const file = await lookAt(join(folder, name));
      if (file) files.push(file);
      else if (name.includes('\ufffd'))
        throw new Error('его имя записано в другой кодировке, переименуйте его');
      else if (await isLinkToFile(join(folder, name)))
        throw new Error('это ссылка на файл в другом месте, скопируйте в папку сам файл');
    } catch (error) {
      // When the folder itself cannot be read, that is told once, not for each of its files.
      await stat(`${folder}/.`);
      obstacles.push(`Файл "${name}" не отправлен: ${messageOf(error)}`);
    }
  }
  return { files, obstacles };
}

/** Links to folders are no more than folders. */
async function isLinkToFile(path: string): Promise<boolean> {
  const isLink = await lstat(path).then(
    (found) => found.isSymbolicLink(),
    () => false,
  );
  return isLink && !(await stat(path).catch(() => undefined))?.isDirectory();
}

/** Somebody who writes a file may pause for so long: a scanner does so between two pages. */
export const SETTLING_MS = 60_000;

/**
 * Network folders have clocks of their own, which may be late, and some tell the time of another zone. So the date of a file says
 * that it is complete only when it lies further back.
 */
const CLOCKS_DIFFER_MS = ONE_DAY;

/** Whether somebody may still be writing the file. */
export const isFresh = ({ modified }: WatchedFile): boolean => isRecent(modified, CLOCKS_DIFFER_MS);

/** Those of the files that are as they were seen. */
export async function unchanged(
  folder: string,
  files: readonly WatchedFile[],
): Promise<readonly WatchedFile[]> {
  const now = new Map((await listFiles(folder)).files.map((file) => [file.name, file]));
  return files.filter((file) => isSame(file, now.get(file.name)));
}
