import { createReadStream } from 'node:fs';

export const BLOCK_BYTES = 512 * 1024;
export const LINE_END = 10;
/** No journal has such lines: somebody has opened another kind of file. */
const LONGEST_LINE = 16 * 1024 * 1024;

/** A file in blocks of whole lines; the last line may lack its end. */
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
