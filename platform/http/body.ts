import { open } from 'node:fs/promises';
import type { ClientRequest, IncomingMessage } from 'node:http';
import { HttpError } from './HttpError';

/** A body that is produced in chunks and never whole in memory. `pieces` is called again if a redirect repeats the request. */
export interface PiecedBody {
  readonly length: number;
  pieces(): Iterable<Uint8Array | string> | AsyncIterable<Uint8Array | string>;
}

export type HttpBody = Uint8Array | string | PiecedBody;

const isWhole = (body: HttpBody): body is Uint8Array | string =>
  typeof body === 'string' || body instanceof Uint8Array;

export const bodyLength = (body: HttpBody): number => (isWhole(body) ? Buffer.byteLength(body) : body.length);

export const piecesOf = (body: HttpBody): ReturnType<PiecedBody['pieces']> =>
  isWhole(body) ? [body] : body.pieces();

/** Small enough that even a slow connection sends one chunk before the timeout for a silent server. */
const WRITE_BYTES = 64 * 1024;

/** Writes the body as fast as the server takes it. */
export async function sendBody(
  outgoing: ClientRequest,
  body: HttpBody | undefined,
  onProgress: () => void,
): Promise<void> {
  let left = body === undefined ? 0 : bodyLength(body);
  for await (const piece of body === undefined ? [] : piecesOf(body)) {
    const bytes = typeof piece === 'string' ? Buffer.from(piece) : piece;
    left -= bytes.length;
    if (left < 0) break;
    for (let start = 0; start < bytes.length; start += WRITE_BYTES) {
      await write(outgoing, bytes.subarray(start, start + WRITE_BYTES));
      onProgress();
    }
  }
  if (left !== 0) throw new Error('Данные изменились во время отправки');
  outgoing.end();
}

const write = (outgoing: ClientRequest, bytes: Uint8Array): Promise<void> =>
  new Promise((resolve, reject) => {
    outgoing.write(bytes, (error) => (error ? reject(error) : resolve()));
  });

const FIRST_BYTES = 16 * 1024;

/** Yields the body as it arrives, and reports progress after each chunk. */
async function* receive(
  incoming: IncomingMessage,
  maxBytes: number,
  onProgress: () => void,
): AsyncGenerator<Buffer> {
  const tooLarge = () => new HttpError('tooLarge', `Ответ сервера больше ${maxBytes} байт`);
  if (Number(incoming.headers['content-length']) > maxBytes) throw tooLarge();
  let length = 0;
  for await (const part of incoming as AsyncIterable<Buffer>) {
    length += part.length;
    if (length > maxBytes) throw tooLarge();
    yield part;
    onProgress();
  }
  const { headers, socket } = incoming;
  const endsWithConnection = !headers['content-length'] && !headers['transfer-encoding'];
  // Without a length, a broken connection looks like the end of the body.
  if (endsWithConnection && socket.errored) throw socket.errored;
}

export async function readBody(...answer: Parameters<typeof receive>): Promise<Uint8Array> {
  // One growing buffer, because a list of millions of tiny chunks would need a hundred times their size.
  let buffer = Buffer.allocUnsafe(FIRST_BYTES);
  let length = 0;
  for await (const part of receive(...answer)) {
    if (length + part.length > buffer.length) {
      const larger = Buffer.allocUnsafe(Math.max(length + part.length, 2 * buffer.length));
      buffer.copy(larger, 0, 0, length);
      buffer = larger;
    }
    length += part.copy(buffer, length);
  }
  return buffer.subarray(0, length);
}

/** Writes the body to a new file. If the server or the disk fails, the incomplete file stays. */
export async function saveBody(path: string, ...answer: Parameters<typeof receive>): Promise<void> {
  const failed = (cause: Error) => {
    throw new HttpError('file', `Не удалось записать файл: ${cause.message}`, { cause });
  };
  const file = await open(path, 'wx').catch(failed);
  try {
    for await (const part of receive(...answer)) await file.appendFile(part).catch(failed);
  } finally {
    await file.close();
  }
}
