import { readdir, stat } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { ONE_DAY } from '../../../constants';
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
const NOT_MEANT = /^(\..*|Thumbs\.db|desktop\.ini|~\$.*)$|\.(crdownload|part)$/s;

/** Nothing for what is no file, or has gone. */
async function lookAt(path: string): Promise<WatchedFile | undefined> {
  try {
    const found = await stat(path);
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
  /** Why others cannot be sent: the disk does not read them, or their names are not in UTF-8, as those from old archives. */
  readonly obstacles: readonly string[];
}

async function list(folder: string): Promise<Listed> {
  const [files, obstacles]: [WatchedFile[], string[]] = [[], []];
  for (const name of await readdir(folder)) {
    if (NOT_MEANT.test(name)) continue;
    try {
      const file = await lookAt(join(folder, name));
      if (file) files.push(file);
      else if (name.includes('\ufffd'))
        throw new Error('его имя записано в другой кодировке, переименуйте его');
    } catch (error) {
      // When the folder itself cannot be read, that is told once, not for each of its files.
      await stat(`${folder}/.`);
      obstacles.push(`Файл "${name}" не отправлен: ${messageOf(error)}`);
    }
  }
  return { files, obstacles };
}

/** Somebody may still be writing what has changed so lately. */
export const SETTLING_MS = 3000;

/** Network folders have clocks of their own, and some tell the time of another zone. */
const CLOCKS_DIFFER_MS = ONE_DAY;

/** A file that is dated far ahead is not always just being written. */
function isFresh({ modified }: WatchedFile): boolean {
  const age = Date.now() - modified;
  return age < SETTLING_MS && age > -CLOCKS_DIFFER_MS;
}

/** The files of a folder that nobody is writing any more. `settle` waits for those that have just changed. */
export async function completeFiles(folder: string, settle: () => Promise<unknown>): Promise<Listed> {
  const listed = await list(folder);
  if (!listed.files.some(isFresh)) return listed;
  await settle();
  const now = new Map((await list(folder)).files.map((file) => [file.name, file]));
  return { ...listed, files: listed.files.filter((file) => isSame(file, now.get(file.name))) };
}
