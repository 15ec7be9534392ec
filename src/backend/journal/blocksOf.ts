import { createReadStream } from 'node:fs';

export const BLOCK_BYTES = 512 * 1024;
export const LINE_END = 10;
/** In bytes. A file with longer lines is not a journal. */
const LONGEST_LINE = 16 * 1024 * 1024;

/** Reads a file in blocks of complete lines. Only the last line may lack its line end. */
export async function* blocksOf(path: string): AsyncGenerator<Buffer> {
  let rest = Buffer.alloc(0);
  for await (const bytes of createReadStream(path, { highWaterMark: BLOCK_BYTES })) {
    const block = Buffer.concat([rest, bytes as Buffer]);
    const end = block.lastIndexOf(LINE_END) + 1;
    if (end > 0) yield block.subarray(0, end);
    rest = block.subarray(end);
    if (rest.length > LONGEST_LINE) throw new Error(`Не журнал: ${path}`);
  }
  if (rest.length > 0) yield rest;
}
