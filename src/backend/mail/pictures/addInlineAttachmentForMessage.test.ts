/*
 * Checks what becomes of a picture address: which pictures are stored for a draft, and which error
 * text the user gets for the others. A local HTTP server stands in for the web and picks its
 * answer by the path. The data folder must be open and the server listening before the first test,
 * because stored pictures are read back from the shared database.
 */
import { mkdtempSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { openDataFolder } from '../../dataFolder';
import { dataBase } from '../../singletons';
import { addInlineAttachmentForMessage } from './addInlineAttachmentForMessage';

const LIMIT = 2 * 1024 * 1024;
/**
 * `/png` has exactly the permitted 2,097,152 bytes and `/large` one byte more, so together they
 * fix the limit as inclusive.
 */
const ANSWERS: Record<string, { type?: string; size: number; isCounted?: boolean }> = {
  '/png': { type: 'image/png; charset=utf-8', size: LIMIT },
  '/svg': { type: 'image/svg+xml', size: 10 },
  '/untyped': { size: 10 },
  '/nameless': { type: 'image/;name=a.png', size: 10 },
  '/large': { type: 'image/jpeg', size: LIMIT + 1 },
  '/endless': { type: 'image/jpeg', size: LIMIT + 1, isCounted: false },
};
const server = createServer(({ url = '' }, response) => {
  const { type, size, isCounted = true } = ANSWERS[url]!;
  if (type) response.setHeader('content-type', type);
  if (isCounted) response.setHeader('content-length', size);
  response.end(Buffer.alloc(size));
});
let origin: string;
beforeAll(async () => {
  await openDataFolder();
  // Port 0 lets the system choose a free port, so `origin` can only be put together once the
  // server listens.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
});
afterAll(() => server.close());

/**
 * With `isNewMessage` and a `messageId` but no `msgId`, the picture takes the way of a draft.
 */
const add = (url: string) => addInlineAttachmentForMessage({ url, isNewMessage: true, messageId: '3' });

it('stores pictures from the disk and from the web for a draft', async () => {
  const file = join(mkdtempSync(join(tmpdir(), 'picture-')), 'фото.png');
  writeFileSync(file, 'bytes');
  // The size counts the 5 bytes of the file, not its base64 text. A file from the disk gets no
  // content type.
  expect(dataBase.getMessageInlineAttach(await add(file), 0)).toMatchObject({
    name: 'фото.png',
    contentType: '',
    size: 5,
    content: Buffer.from('bytes').toString('base64'),
  });
  // The name is made from the format found in the header, while the content type is kept with its
  // parameter.
  expect(dataBase.getMessageInlineAttach(await add(`${origin}/png`), 0)).toMatchObject({
    name: 'inline-attach.png',
    contentType: 'image/png; charset=utf-8',
    size: LIMIT,
  });
});

// `toThrow` looks for a part of the message, so the last case passes whatever reason follows the
// colon.
it.each([
  ['/svg', 'Неверный формат файла'],
  ['/untyped', 'Неверный формат файла'],
  ['/nameless', 'Неизвестный формат файла'],
  ['/large', 'Файл больше чем 2мб'],
  ['/endless', 'Файл больше чем 2мб'],
  ['ftp://a/b.png', 'Неверная ссылка'],
  ['b.png', 'Некорректный адрес ссылки'],
  ['http://127.0.0.1:1/b.png', 'Ошибка запроса: '],
])('tells the user why %s is not taken', (url, message) =>
  expect(add(url.startsWith('/') ? origin + url : url)).rejects.toThrow(message),
);
