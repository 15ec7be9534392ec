import { open } from 'node:fs/promises';
import type { ClientRequest, IncomingMessage } from 'node:http';
import { HttpError } from './HttpError';

/** A body that is never whole in memory. Its pieces are asked for again when a redirect wants it once more. */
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

/** Small enough that a slow line takes one within any reasonable limit for silence. */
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

/** The body as it comes, each piece a sign of life. */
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
  // Such a body looks complete, too, when the connection has broken.
  if (endsWithConnection && socket.errored) throw socket.errored;
}

export async function readBody(...answer: Parameters<typeof receive>): Promise<Uint8Array> {
  // One buffer that grows: millions of tiny pieces would take a hundred times their size.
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

/** Writes a new file, which is left unfinished when the server or the disk fails. */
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
