import { join, parse } from 'node:path';
import { signalOfCaller } from '../../../platform/crypto/threads/stopping';
import { builtFile } from '../../../platform/threads/builtFile';
import { ThreadPool } from '../../../platform/threads/ThreadPool';
import { failure } from '../failure';
import { shortenBy, writeNewFile } from '../files';
import type { StampedDocument, StampOrder } from './stampDocument';

interface StampRequest extends StampOrder {
  /** For the copy; beside the file when left out. */
  readonly folder?: string;
}

/** Each document is held in memory whole. */
const threads = new ThreadPool(() => builtFile('stampThread.js'), 1);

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
  const order: StampOrder = { filePath, pdfArbitraryArea };
  const stamped = (await threads.run(order, signalOfCaller())) as StampedDocument;
  if ('error' in stamped) throw stamped.error;
  const { dir, base } = parse(filePath);
  const surplus = Buffer.byteLength(base + ENDING) - MAX_BYTES;
  const { name, ext } = parse(surplus > 0 ? shortenBy(base, surplus) : base);
  const copy = join(folder ?? dir, name + ENDING + ext);
  return writeNewFile(copy, stamped.bytes);
}
