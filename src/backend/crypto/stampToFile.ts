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
  /** For the copy; beside the file when left out. */
  readonly folder?: string;
}

/** Each document is held in memory whole, and so is its copy. */
const SMALL_BYTES = 5_000_000;
const threads = new ThreadPool(() => builtFile('stampThread.js'), 3);
const stampLarge = serializeByKey(() => 'large', stamp);

const ENDING = '_штамп';
/** With room for a number and the endings of signatures and encrypted files. */
const MAX_BYTES = 235;

/** Writes a copy of a PDF file with the rendered stamp on the chosen pages; gives the path of the copy. */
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
    // Nobody waits for a drive that does not answer but those whose files lie there.
    const content = await readUnlessLarge(filePath);
    return (content ? stamp : stampLarge)({ filePath, content, pdfArbitraryArea, copy, stop });
  };
  return untilAborted(stop, make());
}

/** Gives nothing for a large file, but waits until it can be read. */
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
  /** Where the stamped copy goes. */
  readonly copy: string;
  readonly stop?: AbortSignal;
}

async function stamp({ copy, stop, ...order }: StampJob): Promise<string> {
  const stamped = (await untilAborted(stop, threads.run(order, stop))) as StampedDocument;
  if ('error' in stamped) throw stamped.error;
  const path = await fillUnsignedFile(copy, (part) => writeFile(part, stamped.bytes));
  // Nobody hears of it any more.
  if (stop?.aborted) await removeQuietly(path);
  return path;
}
