import { createWriteStream } from 'node:fs';
import { pipeline } from 'node:stream/promises';

export interface StreamToFileOptions {
  readonly flags?: 'w' | 'wx';
  readonly mode?: number;
  readonly signal?: AbortSignal | undefined;
}

/**
 * Writes a stream to a file, and settles only when the file is closed. `pipeline` alone may reject while the
 * file is still being opened: it would then appear after the caller has deleted it.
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
