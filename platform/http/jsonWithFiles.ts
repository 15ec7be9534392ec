import { randomUUID } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { stat } from 'node:fs/promises';
import type { PiecedBody } from './body';

/** Placeholder in a JSON value for the content of a file as Base64. */
export class FileInBase64 {
  constructor(readonly path: string) {}
}

/** Base64 encodes three bytes as four characters. */
const base64Length = (bytes: number): number => Math.ceil(bytes / 3) * 4;

/** Encodes a value as JSON for the body of a request. Its `FileInBase64` files are read only while they are sent. */
export async function jsonWithFiles(value: unknown): Promise<PiecedBody> {
  const mark = randomUUID();
  const files: FileInBase64[] = [];
  const text = JSON.stringify(value, (_, member: unknown) =>
    member instanceof FileInBase64 ? `${mark}${files.push(member)}${mark}` : member,
  );
  // `mark` stands before and after each file number, so the parts are JSON text and file numbers in turn.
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
