import { randomUUID } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { stat } from 'node:fs/promises';
import type { PiecedBody } from './body';

/** Stands in a JSON value for what a file holds, as Base64. */
export class FileInBase64 {
  constructor(readonly path: string) {}
}

/** Base64 makes four characters of three bytes. */
const base64Length = (bytes: number): number => Math.ceil(bytes / 3) * 4;

/** The JSON text of a value as a request's body; its files are read only while they are sent. */
export async function jsonWithFiles(value: unknown): Promise<PiecedBody> {
  const mark = randomUUID();
  const files: FileInBase64[] = [];
  const text = JSON.stringify(value, (_, member: unknown) =>
    member instanceof FileInBase64 ? `${mark}${files.push(member)}${mark}` : member,
  );
  // Texts and numbers of files in turn.
  const parts = text.split(mark).map((part, i) => (i % 2 ? files[Number(part) - 1]! : part));
  const lengths = parts.map(async (part) =>
    typeof part === 'string' ? Buffer.byteLength(part) : base64Length((await stat(part.path)).size),
  );
  return {
    length: (await Promise.all(lengths)).reduce((sum, length) => sum + length, 0),
    async *pieces() {
      for (const part of parts) {
        if (typeof part === 'string') yield part;
        else yield* base64Of(part.path);
      }
    },
  };
}

async function* base64Of(path: string): AsyncGenerator<string> {
  let rest: Buffer = Buffer.alloc(0);
  for await (const part of createReadStream(path, { highWaterMark: 3 * 2 ** 16 }) as AsyncIterable<Buffer>) {
    const bytes = rest.length > 0 ? Buffer.concat([rest, part]) : part;
    const whole = bytes.length - (bytes.length % 3);
    yield bytes.toString('base64', 0, whole);
    rest = bytes.subarray(whole);
  }
  yield rest.toString('base64');
}
