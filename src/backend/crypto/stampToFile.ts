import { open, writeFile } from 'node:fs/promises';
import { join, parse } from 'node:path';
import { signalOfCaller } from '../../../platform/crypto/threads/cancellation';
import { builtFile } from '../../../platform/threads/builtFile';
import { ThreadPool } from '../../../platform/threads/ThreadPool';
import { failure } from '../failure';
import { removeQuietly, fillUnsignedFile, shortenBy } from '../files';
import { serializeByKey, untilAborted } from '../concurrency';
import type { StampedDocument, PdfStampOptions } from './stampDocument';

interface StampRequest extends PdfStampOptions {
  /** Folder for the copy. By default, it is saved beside the source file. */
  readonly folder?: string;
}

/** Larger files are stamped one at a time, because each document and its copy are completely in memory. */
const SMALL_BYTES = 5_000_000;
const threads = new ThreadPool(() => builtFile('stampThread.js'), 3);
const stampLarge = serializeByKey(() => 'large', stamp);

const ENDING = '_штамп';
/** Maximum length of the file name. Leaves room for a number, and for the extensions of signatures and encrypted files. */
const MAX_BYTES = 235;

/** Saves a copy of a PDF file with a printed stamp on the chosen pages, and returns its path. */
export async function stampToFile({
  filePath,
  pdfArbitraryArea,
  folder,
}: Partial<StampRequest>): Promise<string> {
  if (!filePath) {
    const text = `stampToFile: filePath is ${filePath}`;
    throw failure({ title: 'Отсутствует путь к файлу', text });
  }
  if (!pdfArbitraryArea) {
    const text = 'stampToFile: pdfArbitraryArea is undefined';
    throw failure({ title: 'Отсутствует информация об области подписи', text });
  }
  const stop = signalOfCaller();
  const { dir, base } = parse(filePath);
  const surplus = Buffer.byteLength(base + ENDING) - MAX_BYTES;
  const { name, ext } = parse(surplus > 0 ? shortenBy(base, surplus) : base);
  const copy = join(folder ?? dir, name + ENDING + ext);
  const make = async (): Promise<string> => {
    // Reads the file before it takes a thread, so that a drive that does not respond does not delay files on other drives.
    const content = await readUnlessLarge(filePath);
    return (content ? stamp : stampLarge)({ filePath, content, pdfArbitraryArea, copy, stop });
  };
  return untilAborted(stop, make());
}

/** Returns undefined for a large file. Still reads its first byte, to make sure that the drive responds. */
async function readUnlessLarge(filePath: string): Promise<Uint8Array | undefined> {
  const file = await open(filePath);
  try {
    const { size } = await file.stat();
    if (size <= SMALL_BYTES) return await file.readFile();
    await file.read({ buffer: Buffer.alloc(1) });
    return undefined;
  } finally {
    await file.close();
  }
}

interface StampJob extends PdfStampOptions {
  /** Path for the copy with the stamp. */
  readonly copy: string;
  readonly stop?: AbortSignal;
}

async function stamp({ copy, stop, ...order }: StampJob): Promise<string> {
  const stamped = (await untilAborted(stop, threads.run(order, stop))) as StampedDocument;
  if ('error' in stamped) throw stamped.error;
  const path = await fillUnsignedFile(copy, (part) => writeFile(part, stamped.bytes));
  // The caller has already got an error and does not use the copy.
  if (stop?.aborted) await removeQuietly(path);
  return path;
}
