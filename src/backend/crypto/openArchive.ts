import { open, type FileHandle } from 'node:fs/promises';
import { Readable } from 'node:stream';
import { fromRandomAccessReaderPromise, RandomAccessReader, type ZipFile } from 'yauzl';

const PIECE = 1 << 16;

/**
 * Reads an archive from disk. The library's own reader would crash the process if one of several files that are extracted in
 * parallel is cancelled, for example because the disk is full.
 */
class ArchiveReader extends RandomAccessReader {
  constructor(private readonly file: FileHandle) {
    super();
  }

  override _readStreamForRange(start: number, end: number): Readable {
    return Readable.from(this.pieces(start, end), { objectMode: false });
  }

  private async *pieces(start: number, end: number): AsyncGenerator<Buffer> {
    for (let place = start; place < end;) {
      const length = Math.min(PIECE, end - place);
      const { bytesRead, buffer } = await this.file.read(Buffer.allocUnsafe(length), 0, length, place);
      if (bytesRead === 0) return;
      yield buffer.subarray(0, bytesRead);
      place += bytesRead;
    }
  }

  override read(...[buffer, offset, length, place, callback]: Parameters<RandomAccessReader['read']>): void {
    this.file
      .read(buffer, offset, length, place)
      .then(({ bytesRead }) => callback(bytesRead < length ? new Error('unexpected EOF') : null), callback);
  }

  override close(callback: (error: Error | null) => void): void {
    this.file.close().then(() => callback(null), callback);
  }
}

/** The caller must close the archive. The names of its files are returned as bytes, see `archivedPath`. */
export async function openArchive(path: string): Promise<ZipFile> {
  const file = await open(path);
  try {
    const { size } = await file.stat();
    const options = { decodeStrings: false, autoClose: false };
    return await fromRandomAccessReaderPromise(new ArchiveReader(file), size, options);
  } catch (error) {
    await file.close();
    throw error;
  }
}

const LISTED_FILE = 0x02014b50;

/**
 * Whether the archive contains more files than it states. Some programs count only to 65535 and start again at 0, so thousands of
 * files would be missing without an error.
 */
export async function hasMoreEntries(archive: ZipFile): Promise<boolean> {
  const { reader, readEntryCursor: end } = archive as unknown as {
    readonly reader: ArchiveReader;
    readonly readEntryCursor: number;
  };
  const mark = Buffer.alloc(4);
  await new Promise((resolve) => reader.read(mark, 0, mark.length, end, resolve));
  return mark.readUInt32LE() === LISTED_FILE;
}
