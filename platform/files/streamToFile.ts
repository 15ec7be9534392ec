import { createWriteStream } from 'node:fs';
import { pipeline } from 'node:stream/promises';

export interface StreamToFileOptions {
  readonly flags?: 'w' | 'wx';
  readonly mode?: number;
  readonly signal?: AbortSignal | undefined;
}

/**
 * Writes what a stream gives, and settles once the file is closed. A pipeline alone fails before that: a file that is
 * still being opened then appears after the caller has removed it.
 */
export async function streamToFile(
  source: AsyncIterable<string | Uint8Array> | Iterable<string | Uint8Array>,
  path: string,
  { signal, ...options }: StreamToFileOptions = {},
): Promise<void> {
  const file = createWriteStream(path, options);
  const closed = new Promise<void>((resolve) => file.once('close', resolve));
  try {
    await pipeline(source, file, { signal });
  } finally {
    await closed;
  }
}
