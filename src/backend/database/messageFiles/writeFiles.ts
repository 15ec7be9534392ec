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

/** By what the files of a letter are filed. */
export interface FiledBy {
  readonly accountEmail?: string | null;
  /** The letter's date; the folders follow the local time zone. */
  readonly date?: string | null;
  readonly UID?: number | null;
  readonly messageId?: string | null;
}

/** The number that a server gave the letter, 0 included; letters without one share a name. */
const numberOf = ({ UID }: FiledBy): string => String(UID ?? 'local');

/**
 * Where the attachments of a letter lie within its month. Those without a number have folders of their own in the one that they
 * share: a name that a deleted letter has left goes to no other, whose file an older copy of the database would show in its place.
 */
const attachFolderOf = (info: FiledBy): string =>
  info.UID ? numberOf(info) : join(numberOf(info), markOf(info.messageId ?? ''));

/** Short, and fit for a folder whatever its sender has written. */
const markOf = (messageId: string): string =>
  createHash('sha256').update(messageId).digest('hex').slice(0, 16);

/** What to store: bytes, or a file to be copied, for letters too large for the memory. */
type Content = Uint8Array | { readonly file: string };

/**
 * Stores the source of a letter, down to the disk: the server may erase its copy right after. Gives the path relative
 * to the messages folder, or an empty text when nothing was written.
 */
export async function writeMessageIntoFile(content: Content, info: FiledBy): Promise<string> {
  const name = `${numberOf(info)}-${cleanFileName(info.messageId ?? '')}.eml`;
  return write(info, {
    base: DEFAULT_MESSAGES_DIR,
    name,
    content,
    naming: beforeLastExtension,
    isOnlyCopy: true,
  });
}

/** Stores the body of an attachment; gives the path relative to the attachments folder, or an empty text. */
export async function writeAttachIntoFile(
  attachment: Pick<MessageAttachment, 'filename' | 'file'> & {
    readonly content?: string | Uint8Array | null;
  },
  info: FiledBy,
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
  /** Within that of the month. */
  readonly folder?: string;
  readonly name: string;
  readonly content: Content;
  readonly naming?: Naming;
  readonly isOnlyCopy?: boolean;
}

async function write({ accountEmail, date }: FiledBy, file: NewFile): Promise<string> {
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

/** Half of a file may be left by a process that is killed: no letter names it yet. */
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

/** Nearly always the folder is there. Empty ones are cleared away while letters arrive: one that has just gone is made again. */
async function inFolder<T>(folder: string, work: (folder: string) => Promise<T>): Promise<T> {
  for (let tries = 1; ; tries++)
    try {
      return await work(folder);
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'ENOENT' || tries === MOST_TRIES) throw error;
      await mkdir(folder, { recursive: true, mode: 0o700 });
    }
}
