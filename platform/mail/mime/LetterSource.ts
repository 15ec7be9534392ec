import { randomUUID } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { open, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { writeNewFile } from '../connection/writeNewFile';

/** The bytes of a letter, or the path of a file with them if the letter is large. */
export type LetterSource = { readonly content: Uint8Array } | { readonly file: string };

/** In bytes. Larger letters are kept in files. */
export const MAX_IN_MEMORY = 1 << 20;

/** A range of bytes in a letter; `end` is exclusive. */
export interface SourceRange {
  readonly source: LetterSource;
  readonly start: number;
  readonly end: number;
}

export const wholeOf = async (source: LetterSource): Promise<SourceRange> => ({
  source,
  start: 0,
  end: 'file' in source ? (await stat(source.file)).size : source.content.length,
});

export async function* piecesOf({ source, start, end }: SourceRange): AsyncGenerator<Uint8Array> {
  if (start >= end) return;
  if ('file' in source)
    yield* createReadStream(source.file, { start, end: end - 1 }) as AsyncIterable<Buffer>;
  else yield source.content.subarray(start, end);
}

/** Concatenates strings and streams. Each character of a string is one byte (latin1). */
export async function* concatStreams(...parts: readonly (string | AsyncIterable<Uint8Array>)[]) {
  for (const part of parts)
    if (typeof part === 'string') yield Buffer.from(part, 'latin1');
    else yield* part;
}

/** Returns the first `length` bytes of the range, or fewer if the range is shorter. */
export async function beginningOf({ source, start, end }: SourceRange, length: number): Promise<Buffer> {
  const size = Math.min(length, end - start);
  if ('content' in source) return Buffer.from(source.content.subarray(start, start + size));
  const file = await open(source.file);
  try {
    const { buffer, bytesRead } = await file.read(Buffer.alloc(size), 0, size, start);
    return buffer.subarray(0, bytesRead);
  } finally {
    await file.close();
  }
}

/** Collects a stream in memory, or in a new file in `folder` if it has more than `room` bytes. */
export async function toLetterSource(
  pieces: AsyncIterable<Uint8Array>,
  folder: string,
  room = MAX_IN_MEMORY,
): Promise<LetterSource> {
  const iterator = pieces[Symbol.asyncIterator]();
  const begun: Uint8Array[] = [];
  let size = 0;
  while (size <= room) {
    const { value, done } = await iterator.next();
    if (done) return { content: Buffer.concat(begun) };
    begun.push(value);
    size += value.length;
  }
  const file = join(folder, randomUUID());
  async function* all() {
    yield* begun.splice(0);
    yield* { [Symbol.asyncIterator]: () => iterator };
  }
  await writeNewFile(file, all());
  return { file };
}
