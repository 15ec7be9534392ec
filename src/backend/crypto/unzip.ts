import { rename, stat, statfs } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { crc32 } from 'node:zlib';
import type { Entry, ZipFile } from 'yauzl';
import { signalOfCaller } from '../../../platform/crypto/threads/cancellation';
import { streamToFile } from '../../../platform/files/streamToFile';
import { someNames } from '../../shared/text/someNames';
import { failure, messageOf } from '../failure';
import {
  removeQuietly,
  fillNewFile,
  hasSignatureExtension,
  inTempSubfolder,
  resolveFileNames,
} from '../files';
import { forEachConcurrent } from '../concurrency';
import { archivedPath, isFolder, isNoteOfMac } from './archivedName';
import { isSignatureOfOther } from './detachedContent';
import { hasMoreEntries, openArchive } from './openArchive';

/** More would choke any list that shows them. */
export const MAX_FILES = 200_000;

/** Stored as it is, and the one way of packing that nearly all programs use. */
const STORED = 0;
const READABLE_METHODS = [STORED, 8];

const SUSPICIOUS_BYTES = 2 ** 30;
const SUSPICIOUS_RATIO = 200;

/** A small archive that unpacks to so much is made to fill the disk. */
export const isSuspicious = (bytes: number, unpacked: number): boolean =>
  unpacked > SUSPICIOUS_BYTES && unpacked > bytes * SUSPICIOUS_RATIO;

/** The text of the record puts nothing between the function's name and the message. */
function refuse(reason: string): never {
  throw new Error(`: ${reason}`);
}

/**
 * Writes all files of an archive into one folder, whatever folders they have in it; gives their paths in the archive's
 * order. `onExtracted` hears of each one in that order, also of those before a damaged file: they stay.
 */
export async function unzip(
  pathToArchive: string,
  tmpDirPath: string,
  onExtracted?: (path: string) => Promise<void>,
): Promise<string[]> {
  try {
    const archive = await openArchive(pathToArchive);
    try {
      const { entries, damage } = await listFiles(archive);
      await refuseBomb(entries, pathToArchive, tmpDirPath);
      const { paths, damaged } = await inTempSubfolder(async (folder) => {
        const early = new Map<Entry, Promise<string>>();
        const isOthers = belongsElsewhere(archive, entries, { folder, early });
        const names = await resolveFileNames(entries.map(archivedPath), tmpDirPath, isOthers);
        const places = names.map((name) => join(tmpDirPath, name));
        const fill = async (entry: Entry, path: string): Promise<void> => {
          const written = await early.get(entry)?.catch(() => undefined);
          if (written === undefined || !(await isRenamed(written, path)))
            await writeFileStreamPromise(archive, entry, path);
        };
        return writeFiles(entries, places, fill, onExtracted);
      });
      if (paths.length === 0 && damaged[0]) throw damaged[0].cause;
      if (damage || damaged.length > 0) tellMissing(damaged, damage);
      return paths;
    } finally {
      archive.close();
    }
  } catch (error) {
    const title = `Не удалось разархивировать файл ${basename(pathToArchive)}`;
    throw failure({ title, text: `unzip${inWords(error)}` });
  }
}

interface Damaged {
  readonly entry: Entry;
  readonly cause: unknown;
}

/**
 * Small files wait for the disk and not for one another. A damaged one keeps nobody from the others; where nothing more can be written,
 * of those behind it nothing is left.
 */
async function writeFiles(
  entries: readonly Entry[],
  places: readonly string[],
  fill: (entry: Entry, path: string) => Promise<void>,
  onExtracted?: (path: string) => Promise<void>,
): Promise<{ readonly paths: string[]; readonly damaged: readonly Damaged[] }> {
  const paths: string[] = [];
  const damaged: Damaged[] = [];
  let end: Damaged | undefined;
  const write = async ([index, entry]: readonly [number, Entry]) => {
    if (end) return end;
    try {
      return await fillNewFile(places[index]!, (path) => fill(entry, path));
    } catch (cause) {
      return { entry, cause };
    }
  };
  const surplus: string[] = [];
  await forEachConcurrent([...entries.entries()], write, (written) => {
    if (typeof written === 'string') (end ? surplus : paths).push(written);
    else if (isAboutArchive(written.cause) && !signalOfCaller()?.aborted) damaged.push(written);
    else end ??= written;
  });
  await Promise.all(surplus.map(removeQuietly));
  if (!signalOfCaller()?.aborted) for (const path of paths) await onExtracted?.(path);
  if (end) throw end.cause;
  return { paths, damaged };
}

/** Files that the damaged list does not name any more are told of beside those that are damaged themselves. */
function tellMissing(damaged: readonly Damaged[], damageOfList: unknown): never {
  const losses: string[] = [];
  if (damaged[0]) {
    const { cause } = damaged[0];
    const names = someNames(damaged.map(({ entry }) => `«${basename(archivedPath(entry))}»`));
    const [, reason = `Содержимое архива повреждено: ${messageOf(cause)}`] =
      /^: (.*)$/s.exec(messageOf(cause)) ?? [];
    losses.push(`Не извлечены ${names}: ${reason[0]!.toLowerCase()}${reason.slice(1)}`);
  }
  if (damageOfList) {
    losses.push(`Извлечены не все файлы, список файлов архива повреждён: ${messageOf(damageOfList)}`);
  }
  refuse(losses.join('. '));
}

/** Not to another disk. */
const isRenamed = (file: string, path: string): Promise<boolean> =>
  rename(file, path).then(
    () => true,
    () => false,
  );

/**
 * Folders of an archive may hold signatures apart from their documents, and others of these names: tells whether one was made for another
 * document. What that takes is written into `folder`, and stands in `early`: nothing needs to be unpacked twice.
 */
function belongsElsewhere(
  archive: ZipFile,
  entries: readonly Entry[],
  { folder, early }: { readonly folder: string; readonly early: Map<Entry, Promise<string>> },
) {
  const entryAt = new Map(entries.map((entry) => [archivedPath(entry), entry]));
  const write = (place: string): Promise<string> | string => {
    const entry = entryAt.get(place);
    // It lies where the others are to go.
    if (!entry) return place;
    const path = join(folder, String(early.size));
    const writing = early.get(entry) ?? writeFileStreamPromise(archive, entry, path);
    early.set(entry, writing);
    return writing;
  };
  return async (signature: string, document: string): Promise<boolean> => {
    if (!hasSignatureExtension(signature)) return false;
    // A damaged one is told of when its turn comes.
    const files = await Promise.all([write(signature), write(document)]).catch(() => undefined);
    return files !== undefined && isSignatureOfOther(...files, signature);
  };
}

/** What the system complains of has a code, and so has what unpacks the bytes. */
function isAboutArchive(error: unknown): boolean {
  const { code } = error as NodeJS.ErrnoException;
  return code === undefined || code.startsWith('Z_');
}

function inWords(error: unknown): string {
  const message = messageOf(error);
  if (message.startsWith(': ')) return message;
  return isAboutArchive(error) ? `: Файл не является архивом или повреждён: ${message}` : `: ${message}`;
}

/** What stands before a damaged place of the list can be had all the same. */
async function listFiles(
  archive: ZipFile,
): Promise<{ readonly entries: readonly Entry[]; readonly damage?: unknown }> {
  if (archive.entryCount > MAX_FILES) refuse(`В архиве слишком много файлов: ${archive.entryCount}`);
  const entries: Entry[] = [];
  // One file with a wrong size would end the list: it is refused when its turn comes.
  archive.validateEntrySizes = false;
  try {
    for await (const entry of archive.eachEntry()) {
      if (!isFolder(entry) && !isNoteOfMac(entry)) entries.push(entry);
    }
    if (await hasMoreEntries(archive)) throw new Error('в нём больше файлов, чем указано');
  } catch (damage) {
    if (entries.length === 0 || !isAboutArchive(damage)) throw damage;
    return { entries, damage };
  } finally {
    archive.validateEntrySizes = true;
  }
  return { entries };
}

async function refuseBomb(entries: readonly Entry[], archive: string, folder: string): Promise<void> {
  const total = entries.reduce((sum, { uncompressedSize }) => sum + uncompressedSize, 0);
  const { size } = await stat(archive);
  if (isSuspicious(size, total)) {
    refuse(`Архив подозрительно сжат: из ${size} байт получилось бы ${total}`);
  }
  const { bavail, bsize } = await statfs(folder);
  if (total > bavail * bsize) refuse(`Недостаточно места на диске: нужно ${total} байт`);
}

/** Writes one file of an archive; links become plain files with their target as text. */
export async function writeFileStreamPromise(
  archive: ZipFile,
  entry: Entry,
  filePath: string,
): Promise<string> {
  if (entry.isEncrypted()) refuse('Архив защищён паролем');
  if (!READABLE_METHODS.includes(entry.compressionMethod)) {
    refuse('Архив сжат способом, который программа не поддерживает');
  }
  if (entry.compressionMethod === STORED && entry.compressedSize !== entry.uncompressedSize)
    refuse('Содержимое архива повреждено');
  const signal = signalOfCaller();
  if (signal?.aborted) refuse('Операция отменена');
  const content = await archive.openReadStreamPromise(entry);
  try {
    await streamToFile(checked(content, entry.crc32), filePath, { signal });
  } finally {
    // Stopped before its first byte, it would keep the archive open.
    content.destroy();
  }
  return filePath;
}

async function* checked(content: AsyncIterable<Buffer>, expected: number): AsyncGenerator<Buffer> {
  let checksum = 0;
  for await (const part of content) {
    checksum = crc32(part, checksum);
    yield part;
  }
  if (checksum !== expected) refuse('Содержимое архива повреждено');
}
