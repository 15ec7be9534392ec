/*
 * Fetches a picture from the disk or the web, stores it as base64 under a new content id and
 * returns that id. An address is first tried as a file path, and only if there is no such file is
 * it downloaded. Both ways give the same kind of record, which then goes to a signature, a stored
 * letter or a draft, depending on the ids in the request.
 */
import { readFile } from 'node:fs/promises';
import { basename } from 'node:path';
import { exchange, headerValue, type HttpAnswer } from '../../../../platform/http/exchange';
import { HttpError } from '../../../../platform/http/HttpError';
import { uuidv4 } from '../../../shared/uuidv4';
import type { InlineImageRequest } from '../../../types/fileRequests';
import type { InlineImageRecord } from '../../../types/messageAttachment';
import { messageOf } from '../../failure';
import { getFileInfo, isFileExists } from '../../files';
import { dataBase } from '../../singletons';

/**
 * Limits downloads. The error text below names the same limit, so change both together.
 */
const MAX_BYTES = 2 * 1024 * 1024;
const TIMEOUT_MS = 30_000;

interface Picture {
  readonly name: string;
  readonly bytes: Uint8Array;
  /**
   * Empty for a file from the disk; for a download, the whole header value with its parameters.
   */
  readonly contentType: string;
}

/** Stores an image for a letter or a mail signature and returns its content id. Rejects with a message for the user. */
export async function addInlineAttachmentForMessage(request: InlineImageRequest): Promise<string> {
  const { isNewMessage, msgId, messageId, mailAccountId, signId } = request;
  const { name, bytes, contentType } = await getPicture(request.url);
  const content = Buffer.from(bytes).toString('base64');
  // `size` is that of the picture itself: 5 bytes are stored as 8 base64 characters, but with size
  // 5.
  const image: InlineImageRecord = { contentType, name, content, size: bytes.length, contentId: uuidv4() };
  // Without `isNewMessage` the picture belongs to a signature, whatever other ids are given. For a
  // letter, `msgId` goes before `messageId`.
  if (!isNewMessage) dataBase.saveSignInlineAttach({ ...image, mailAccountId, signId });
  else if (msgId) dataBase.saveMessageInlineAttach(image, msgId);
  else if (messageId) dataBase.saveMessageDraftInlineAttach(image, messageId);
  return image.contentId;
}

async function getPicture(url: string): Promise<Picture> {
  // Paths must be sorted out before the address is parsed: "C:\a.png" is also a valid URL, with
  // the scheme "c:".
  if (!(await isFileExists(url))) return downloadImageFromURL(url);
  // If the file cannot be read, this throws an error that says why.
  const { path } = await getFileInfo(url);
  return { name: basename(path), bytes: await readFile(path), contentType: '' };
}

export async function downloadImageFromURL(url: string): Promise<Picture> {
  if (!URL.canParse(url)) throw new Error('Некорректный адрес ссылки');
  if (!/^https?:/.test(url)) throw new Error('Неверная ссылка');
  let answer: HttpAnswer;
  try {
    answer = await exchange({ url, maxBytes: MAX_BYTES, timeoutMs: TIMEOUT_MS });
  } catch (error) {
    // Only this failure gets a text of its own; the others are passed on with their cause.
    if (error instanceof HttpError && error.failure === 'tooLarge') throw new Error('Файл больше чем 2мб');
    throw new Error(`Ошибка запроса: ${messageOf(error)}`);
  }
  const contentType = headerValue(answer, 'content-type') ?? '';
  // Takes the first known format after the slash: "image/png; charset=utf-8" gives "png", and
  // "image/svg+xml" gives nothing. A missing header was turned into an empty string, which does
  // not match either.
  const kind = /^[^/]*\/.*?(jpeg|jpg|png|gif)/.exec(contentType)?.[1];
  if (!kind) throw new Error('Неверный формат файла');
  // Rejects types like "image/; name=a.png", where only a parameter contains the format.
  if (/^[^/]*\/;/.test(contentType)) throw new Error('Неизвестный формат файла');
  return { name: `inline-attach.${kind}`, bytes: answer.body, contentType };
}
