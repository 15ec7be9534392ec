import { createReadStream, type ReadStream } from 'node:fs';
import { open, stat } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import type { Readable } from 'node:stream';
import { promisify } from 'node:util';
import { deflateRaw } from 'node:zlib';
import { ZipFile } from 'yazl';
import { streamToFile } from '../../../platform/files/streamToFile';
import { asErrorMsg, failure, messageOf } from '../failure';
import { limitConcurrency } from '../concurrency';
import { fillUnsignedFile, flushToDisk, isInTempFolder, resolveFileNames } from '../files';
import { isSignatureOfOther } from './detachedContent';
import { isZipBomb, MAX_FILES } from './unzip';

export interface ArchiveOptions {
  /** Names the archive after the first file, even if there are several. The default name for several files is "archived.zip". */
  readonly isNamedAfterFirst?: boolean;
  /**
   * Returns a path from which the name of the file in the archive is derived. Needed for files in temporary folders, because a
   * document and its signature get matching names only if their paths match.
   */
  readonly placeOf?: (file: string) => string;
  /** Writes the archive to this path instead of creating a file in `pathToFolder`. */
  readonly into?: string;
  /** Cancels the operation. An incomplete archive remains only at `into`. */
  readonly stop?: AbortSignal;
}

/** Packs files into a new ZIP archive without folders, and returns its path. If its name is taken, a number is added. */
export async function archiveFiles(
  files: readonly string[],
  pathToFolder: string,
  { isNamedAfterFirst = files.length === 1, placeOf = (file) => file, into, stop }: ArchiveOptions = {},
): Promise<string> {
  try {
    // `unzip` rejects archives with more files.
    if (files.length > MAX_FILES) throw new Error(`В архив помещается не больше ${MAX_FILES} файлов`);
    const places = files.map((file) => withFitName(placeOf(file)));
    const fileIn = new Map(places.map((place, index) => [place, files[index]!]));
    const names = await resolveFileNames(places, undefined, (signature, document) =>
      isSignatureOfOther(fileIn.get(signature)!, fileIn.get(document)!, signature),
    );
    // Limits the number of files that are open at once.
    const describeInTurn = limitConcurrency(8, describe);
    const entries = await Promise.all(files.map((file, index) => describeInTurn(file, names[index]!)));
    const unpacked = entries.reduce((sum, { size }) => sum + size, 0);
    const name = isNamedAfterFirst ? `${basename(files[0]!)}.zip` : 'archived.zip';
    const write = async (path: string): Promise<void> => {
      await writeArchive(entries, path, stop);
      // If the files are compressed so strongly that `unzip` would reject the archive as a ZIP bomb, create it again without
      // compression.
      if (!isZipBomb((await stat(path)).size, unpacked)) return;
      await writeArchive(
        entries.map((entry) => ({ ...entry, compress: false })),
        path,
        stop,
      );
    };
    if (!into) return await fillUnsignedFile(join(pathToFolder, name), write);
    await write(into);
    if (!isInTempFolder(into)) await flushToDisk(into);
    return into;
  } catch (error) {
    throw asErrorMsg(error, 'archiveFiles', { title: 'Не удалось выполнить архивирование' });
  }
}

/** Replaces backslashes, and a colon after a single letter. On Linux, "C:\план" is a valid file name, on Windows it is a path. */
const withFitName = (path: string): string =>
  join(dirname(path), basename(path).replace(/\\|(?<=^[a-z]):/gi, '-'));

type ArchiveEntry = Awaited<ReturnType<typeof describe>>;

async function writeArchive(
  entries: readonly ArchiveEntry[],
  path: string,
  signal?: AbortSignal,
): Promise<void> {
  const archive = new ZipFile();
  const output = archive.outputStream as Readable;
  let content: ReadStream | undefined;
  for (const { file, name, ...options } of entries) {
    archive.addReadStreamLazy(name, options, (add) => {
      content = createReadStream(file).on('error', (error) => archive.emit('error', error));
      add(undefined, content);
    });
  }
  let unreadable: string | undefined;
  archive.on('error', (error: Error) => {
    unreadable = String(content?.path);
    output.destroy(error);
  });
  archive.end();
  try {
    await streamToFile(output, path, { signal });
  } catch (error) {
    content?.destroy();
    if (unreadable) complainAbout(unreadable, error);
    throw error;
  }
}

function complainAbout(file: string, error: unknown): never {
  const title = `Ошибка архивирования: не удалось обработать файл ${basename(file)}`;
  throw failure({ title, text: `archiveFiles: ${messageOf(error)}` });
}

async function describe(file: string, name: string) {
  try {
    const { size, mtime, mode } = await stat(file);
    return { file, name, size, mtime, mode, compress: await isCompressible(file, size) };
  } catch (error) {
    return complainAbout(file, error);
  }
}

const SAMPLE_BYTES = 64 * 1024;

/**
 * Compresses a sample from the middle of the file, to find out whether compressing the whole file is worth the time. Videos,
 * pictures and encrypted files hardly get smaller.
 */
async function isCompressible(path: string, size: number): Promise<boolean> {
  if (size < SAMPLE_BYTES) return true;
  const file = await open(path);
  try {
    const start = Math.floor((size - SAMPLE_BYTES) / 2);
    const { buffer } = await file.read(Buffer.alloc(SAMPLE_BYTES), 0, SAMPLE_BYTES, start);
    return (await promisify(deflateRaw)(buffer, { level: 1 })).length < SAMPLE_BYTES * 0.95;
  } finally {
    await file.close();
  }
}
