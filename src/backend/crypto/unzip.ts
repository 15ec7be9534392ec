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
import { archivedPath, isFolder, isMacMetadata } from './archivedName';
import { isSignatureOfOther } from './detachedContent';
import { hasMoreEntries, openArchive } from './openArchive';

/** The window cannot show lists with more files. */
export const MAX_FILES = 200_000;

/** ZIP compression methods: 0 is uncompressed, 8 is Deflate, which nearly all programs use. */
const STORED = 0;
const READABLE_METHODS = [STORED, 8];

const SUSPICIOUS_BYTES = 2 ** 30;
const SUSPICIOUS_RATIO = 200;

/** Whether the archive is a ZIP bomb, made to fill the disk. */
export const isZipBomb = (bytes: number, unpacked: number): boolean =>
  unpacked > SUSPICIOUS_BYTES && unpacked > bytes * SUSPICIOUS_RATIO;

/** The text begins with ": ", because it is appended to the name of the function. */
function refuse(reason: string): never {
  throw new Error(`: ${reason}`);
}

/**
 * Extracts all files of an archive into one folder, without its subfolders, and returns their paths. Calls `onExtracted` for each
 * file, in the order of the archive. If some files are damaged, keeps the others and throws an error that names the damaged ones.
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
 * Extracts the files in parallel, because most of the time is spent waiting for the disk. Skips damaged files. If a file cannot
 * be written, for example because the disk is full, deletes the files after it that were already extracted.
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

/** Throws an error that names the damaged files, and says whether others are missing because the file list is damaged. */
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

/** Moves a file. Returns false if that fails, for example because the target is on another disk. */
const isRenamed = (file: string, path: string): Promise<boolean> =>
  rename(file, path).then(
    () => true,
    () => false,
  );

/**
 * Returns a function that tells whether a signature was made for another document. To find out, it extracts both files into
 * `folder`. It notes them in `early`, so that they need not be extracted again.
 */
function belongsElsewhere(
  archive: ZipFile,
  entries: readonly Entry[],
  { folder, early }: { readonly folder: string; readonly early: Map<Entry, Promise<string>> },
) {
  const entryAt = new Map(entries.map((entry) => [archivedPath(entry), entry]));
  const write = (place: string): Promise<string> | string => {
    const entry = entryAt.get(place);
    // The file is not from the archive: it already exists in the target folder.
    if (!entry) return place;
    const path = join(folder, String(early.size));
    const writing = early.get(entry) ?? writeFileStreamPromise(archive, entry, path);
    early.set(entry, writing);
    return writing;
  };
  return async (signature: string, document: string): Promise<boolean> => {
    if (!hasSignatureExtension(signature)) return false;
    // A damaged file is reported later, when it is extracted.
    const files = await Promise.all([write(signature), write(document)]).catch(() => undefined);
    return files !== undefined && isSignatureOfOther(...files, signature);
  };
}

/**
 * Whether the error means that the archive is damaged. Errors of the system have another `code`, such as "ENOSPC"; codes of zlib
 * start with "Z_".
 */
function isAboutArchive(error: unknown): boolean {
  const { code } = error as NodeJS.ErrnoException;
  return code === undefined || code.startsWith('Z_');
}

function inWords(error: unknown): string {
  const message = messageOf(error);
  if (message.startsWith(': ')) return message;
  return isAboutArchive(error) ? `: Файл не является архивом или повреждён: ${message}` : `: ${message}`;
}

/** Returns the files of an archive. If its file list is damaged, returns those before the damage. */
async function listFiles(
  archive: ZipFile,
): Promise<{ readonly entries: readonly Entry[]; readonly damage?: unknown }> {
  if (archive.entryCount > MAX_FILES) refuse(`В архиве слишком много файлов: ${archive.entryCount}`);
  const entries: Entry[] = [];
  // Do not check sizes yet, because a file with a wrong size would end the list. It is reported later, when it is extracted.
  archive.validateEntrySizes = false;
  try {
    for await (const entry of archive.eachEntry()) {
      if (!isFolder(entry) && !isMacMetadata(entry)) entries.push(entry);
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
  if (isZipBomb(size, total)) {
    refuse(`Архив подозрительно сжат: из ${size} байт получилось бы ${total}`);
  }
  const { bavail, bsize } = await statfs(folder);
  if (total > bavail * bsize) refuse(`Недостаточно места на диске: нужно ${total} байт`);
}

/** Extracts one file of an archive. A link becomes a text file that contains its target. */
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
    // If the operation was cancelled before the first byte, the stream would keep the archive open.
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
