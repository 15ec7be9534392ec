import { readFileSync } from 'node:fs';
import { readFile, stat } from 'node:fs/promises';
import { sep } from 'node:path';
import { DEFAULT_ATTACHMENTS_DIR, DEFAULT_MESSAGES_DIR } from '../../../constants/paths';
import type { MessageAttachment } from '../../../types/messageAttachment';
import { joinInside } from '../../files';

const EMPTY = new Uint8Array();

function notRead(error: unknown): Uint8Array {
  console.error('Error while reading a file of a letter:', error);
  return EMPTY;
}

const readInside = async (base: string, path: string): Promise<Uint8Array> => {
  try {
    return await readFile(joinInside(base, path));
  } catch (error) {
    return notRead(error);
  }
};

/** Returns the source of a letter, or an empty array if it cannot be read. */
export const readMessageContent = (relativePath: string): Promise<Uint8Array> =>
  readInside(DEFAULT_MESSAGES_DIR, relativePath);

/** Returns the content of an attachment as Base64, or an empty text if it cannot be read. */
export const readAttachContent = async (relativePath: string): Promise<string> =>
  Buffer.from(await readInside(DEFAULT_ATTACHMENTS_DIR, relativePath)).toString('base64');

/** Whether the file of an attachment with a `contentPath` exists with its full size. A power cut may leave an empty file. */
export async function isAttachFileWhole({
  contentPath,
  size,
}: Pick<MessageAttachment, 'contentPath' | 'size'>): Promise<boolean> {
  const found = await stat(joinInside(DEFAULT_ATTACHMENTS_DIR, contentPath ?? '')).catch(() => undefined);
  return found !== undefined && (!found.isFile() || found.size === (size ?? found.size));
}

export function readAttachContentSync(relativePath: string): Uint8Array {
  try {
    return readFileSync(joinInside(DEFAULT_ATTACHMENTS_DIR, relativePath));
  } catch (error) {
    return notRead(error);
  }
}

/** Returns the path relative to the attachments folder, as the database stores it, or an empty text for a path outside of it. */
export const attachRelativePathFromFullPath = (fullPath: string): string =>
  fullPath.startsWith(DEFAULT_ATTACHMENTS_DIR + sep)
    ? fullPath.slice(DEFAULT_ATTACHMENTS_DIR.length + sep.length)
    : '';
