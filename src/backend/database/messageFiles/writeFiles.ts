import { createHash } from 'node:crypto';
import { mkdir, open } from 'node:fs/promises';
import { join, relative } from 'node:path';
import dayjs from 'dayjs';
import { copyFile } from '../../../../platform/files/copyFile';
import { DEFAULT_ATTACHMENTS_DIR, DEFAULT_MESSAGES_DIR } from '../../../constants/paths';
import type { MessageAttachment } from '../../../types/messageAttachment';
import {
  beforeLastExtension,
  cleanFileName,
  createUnderFreeName,
  removeQuietly,
  fillNewFile,
  flushToDisk,
  type Naming,
} from '../../files';

/** Properties of a letter that determine the paths of its files. */
export interface LetterPathInfo {
  readonly accountEmail?: string | null;
  /** The letter's date. Folders are named by year and month in the local time zone. */
  readonly date?: string | null;
  readonly UID?: number | null;
  readonly messageId?: string | null;
}

/** Returns the letter's UID, which may be 0, or "local" if it has none. */
const numberOf = ({ UID }: LetterPathInfo): string => String(UID ?? 'local');

/**
 * Returns the folder for the attachments of a letter, within that of its month ("17" for the UID 17). Letters without a UID get a
 * subfolder each in "local" or "0". Otherwise a new letter could reuse the file name of a deleted one, and an older copy of the
 * database would show the wrong file.
 */
const attachFolderOf = (info: LetterPathInfo): string =>
  info.UID ? numberOf(info) : join(numberOf(info), hashOf(info.messageId ?? ''));

/** A hash, because senders may write anything into the Message-ID. */
const hashOf = (messageId: string): string =>
  createHash('sha256').update(messageId).digest('hex').slice(0, 16);

/** Bytes, or a file to copy for letters that are too large for the memory. */
type Content = Uint8Array | { readonly file: string };

/**
 * Stores the source of a letter and flushes it to the disk, because the server may delete its copy right after. Returns the path
 * relative to the messages folder, or an empty text if writing fails.
 */
export async function writeMessageIntoFile(content: Content, info: LetterPathInfo): Promise<string> {
  const name = `${numberOf(info)}-${cleanFileName(info.messageId ?? '')}.eml`;
  return write(info, {
    base: DEFAULT_MESSAGES_DIR,
    name,
    content,
    naming: beforeLastExtension,
    isOnlyCopy: true,
  });
}

/**
 * Stores the content of an attachment. Returns the path relative to the attachments folder, or an empty text if writing fails.
 */
export async function writeAttachIntoFile(
  attachment: Pick<MessageAttachment, 'filename' | 'file'> & {
    readonly content?: string | Uint8Array | null;
  },
  info: LetterPathInfo,
): Promise<string> {
  const { filename, file, content } = attachment;
  const bytes = typeof content === 'string' ? Buffer.from(content, 'base64') : content;
  return write(info, {
    base: DEFAULT_ATTACHMENTS_DIR,
    folder: attachFolderOf(info),
    name: cleanFileName(filename || 'data.bin'),
    content: file ? { file } : (bytes ?? new Uint8Array()),
  });
}

interface NewFile {
  readonly base: string;
  /** Subfolder of the month's folder. */
  readonly folder?: string;
  readonly name: string;
  readonly content: Content;
  readonly naming?: Naming;
  readonly isOnlyCopy?: boolean;
}

async function write({ accountEmail, date }: LetterPathInfo, file: NewFile): Promise<string> {
  const { base, folder = '', name, content, naming, isOnlyCopy } = file;
  try {
    if (!accountEmail) throw new Error(`${name}: the letter belongs to no account`);
    const day = dayjs(date ?? undefined);
    const month = (day.isValid() ? day : dayjs()).format('YYYY/MM').split('/');
    const path = await inFolder(join(base, cleanFileName(accountEmail), ...month, folder), async (place) => {
      const wanted = join(place, name);
      if (!('file' in content))
        return createUnderFreeName(wanted, (free) => writeBytes(free, content, isOnlyCopy), naming);
      const written = await fillNewFile(wanted, (free) => copyFile(content.file, free), naming);
      if (isOnlyCopy) await flushToDisk(written);
      return written;
    });
    return relative(base, path);
  } catch (error) {
    console.error('Error while saving a file of a letter:', error);
    return '';
  }
}

/** A killed process may leave a partial file. That does no harm, because no letter refers to it yet. */
async function writeBytes(path: string, content: Uint8Array, isFlushed = false): Promise<void> {
  const file = await open(path, 'wx');
  try {
    await file.writeFile(content);
    if (isFlushed) await file.sync();
    await file.close();
  } catch (error) {
    await file.close().catch(() => {});
    await removeQuietly(path);
    throw error;
  }
}

const MOST_TRIES = 5;

/**
 * Creates the folder only if `work` fails without it, as it usually exists. `removeFiles.ts` may delete the empty folder
 * again before the file is written, hence the retries.
 */
async function inFolder<T>(folder: string, work: (folder: string) => Promise<T>): Promise<T> {
  for (let tries = 1; ; tries++)
    try {
      return await work(folder);
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'ENOENT' || tries === MOST_TRIES) throw error;
      await mkdir(folder, { recursive: true, mode: 0o700 });
    }
}
