import { createReadStream, createWriteStream, type ReadStream } from 'node:fs';
import { open, stat } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { promisify } from 'node:util';
import { deflateRaw } from 'node:zlib';
import { ZipFile } from 'yazl';
import { asErrorMsg, failure, messageOf } from '../failure';
import { fillNewFile } from '../files';

/**
 * Writes a ZIP archive of the files, all side by side in it, under the first free name; gives its path. With
 * `separateArchivesForSignResults` it is named after the first file, however many there are.
 */
export async function archiveFiles(
  files: readonly string[],
  pathToFolder: string,
  separateArchivesForSignResults = false,
): Promise<string> {
  try {
    const isNamedAfterFirst = files.length === 1 || separateArchivesForSignResults;
    const name = isNamedAfterFirst ? `${basename(files[0]!)}.zip` : 'archived.zip';
    return await fillNewFile(join(pathToFolder, name), (free) => writeArchive(files, free));
  } catch (error) {
    throw asErrorMsg(error, 'archiveFiles', { title: 'Не удалось выполнить архивирование' });
  }
}

async function writeArchive(files: readonly string[], path: string): Promise<void> {
  const archive = new ZipFile();
  const output = archive.outputStream as Readable;
  let content: ReadStream | undefined;
  for (const file of files) {
    const options = await describe(file).catch((error: unknown) => complainAbout(file, error));
    archive.addReadStreamLazy(nameInArchive(file), options, (add) => {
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
    await pipeline(output, createWriteStream(path));
  } catch (error) {
    content?.destroy();
    if (unreadable) complainAbout(unreadable, error);
    throw error;
  }
}

/** A file may be called "C:\план" here; elsewhere that is a path. */
const nameInArchive = (file: string): string => basename(file).replace(/\\|(?<=^[a-z]):/gi, '-');

function complainAbout(file: string, error: unknown): never {
  const title = `Ошибка архивирования: не удалось обработать файл ${basename(file)}`;
  throw failure({ title, text: `archiveFiles: ${messageOf(error)}` });
}

async function describe(path: string) {
  const { size, mtime, mode } = await stat(path);
  return { size, mtime, mode, compress: await isCompressible(path, size) };
}

const SAMPLE_BYTES = 64 * 1024;

/** Films, pictures and encrypted files only lose time: a piece from the middle tells. */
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
