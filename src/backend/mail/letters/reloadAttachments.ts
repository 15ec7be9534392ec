import { createReadStream } from 'node:fs';
import { mkdir, readFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import type { Attachment } from '../../../../platform/mail/mime/readMessage';
import { parseMessage, type ParsedMessage } from '../../../../platform/mail/parseMessage';
import { DEFAULT_ATTACHMENTS_DIR } from '../../../constants/paths';
import type { ListedAttachment, StoredAttachment } from '../../../types/messageAttachment';
import { inTempSubfolder, isFileExists, joinInside, replaceFile } from '../../files';
import { dataBase } from '../../singletons';
import { letterSource, storedSource } from './letterSource';
import { saveMessageAttachments } from './saveMessageAttachments';

/**
 * Takes the attachments of a letter out of the letter itself again, and gives them with their contents. Never fails: nothing
 * comes back when the letter is not to be had, and then the store keeps what it has.
 */
export async function reloadAttachmentsFromMessage(previewId: number): Promise<StoredAttachment[]> {
  try {
    return await inTempSubfolder(async (folder) => {
      const attachments = await takeOut(previewId, folder);
      if (!attachments) return [];
      const stored = await dataBase.getMessageAttachments(previewId);
      return Promise.all(
        stored.map((row, index) => {
          const place = alike(stored.slice(0, index), row).length;
          return withContent(row, alike(attachments, row)[place]);
        }),
      );
    });
  } catch (error) {
    return notRead(previewId, error);
  }
}

/** The same for whoever needs them only for a while: large ones lie in files until then. None of a letter that is not to be had. */
export const withAttachmentsOf = <T>(
  previewId: number,
  use: (attachments: readonly Attachment[]) => Promise<T>,
): Promise<T> =>
  inTempSubfolder(async (folder) => {
    const attachments = await takeOut(previewId, folder).catch((error: unknown) => notRead(previewId, error));
    return use(attachments ?? []);
  });

function notRead(previewId: number, error: unknown): [] {
  console.error(`The attachments of letter ${previewId} cannot be read again:`, error);
  return [];
}

async function takeOut(previewId: number, folder: string): Promise<readonly Attachment[] | undefined> {
  const source = await letterSource(previewId);
  if (!source) return undefined;
  const letter = await parseMessage(source, folder);
  const { attachments, htmlInlineAttachments, decryptResult } = letter;
  if (!isOnlyEnvelope(previewId, letter)) {
    // Files may be missing. What was decrypted has none, and other processes show it by the same rows.
    const before = decryptResult ? [] : dataBase.getAttachesInfo(previewId);
    if (!decryptResult) await dataBase.deleteAttachmentsAsync(previewId);
    await saveMessageAttachments(previewId, attachments, decryptResult, htmlInlineAttachments);
    keepIds(before, dataBase.getAttachesInfo(previewId));
  }
  return [...attachments, ...htmlInlineAttachments];
}

/** The window goes on naming attachments by the ids that it has read: of two alike it would get the other one. */
const keepIds = (before: readonly ListedAttachment[], now: readonly ListedAttachment[]): void =>
  dataBase.transaction(() => {
    for (const row of before) {
      const again = alike(now, row)[alike(before, row).indexOf(row)];
      if (again) dataBase.takeOverAttachmentId(again.id, row.id);
    }
  });

/** Large ones that were decrypted are in the letter alone. */
const withContent = async (
  row: StoredAttachment,
  found: Attachment | undefined,
): Promise<StoredAttachment> =>
  !row.content && found && 'file' in found ? { ...row, content: await readFile(found.file, 'base64') } : row;

type Named = Pick<StoredAttachment, 'filename' | 'size'>;

/** Of those with one name and size, the order tells which is which. */
export const alike = <One extends Named>(all: readonly One[], { filename, size }: Partial<Named>): One[] =>
  all.filter((one) => one.filename === filename && one.size === size);

/** The letter does not open now, but did when its attachments were stored: they are worth more than the envelope. */
function isOnlyEnvelope(previewId: number, { isEncrypted, decryptResult, attachments }: ParsedMessage) {
  if (!isEncrypted || decryptResult) return false;
  return dataBase
    .getAttachesInfo(previewId)
    .some(({ filename }) => !attachments.some((envelope) => envelope.filename === filename));
}

/**
 * Puts files of attachments that the disk has lost back to where lists name them, out of the letter as the store has it: no server
 * is asked.
 */
export async function restoreAttachmentFiles(previewId: number): Promise<void> {
  const source = await storedSource(previewId);
  if (!source) return;
  await inTempSubfolder(async (folder) => {
    const { attachments, htmlInlineAttachments, isEncrypted } = await parseMessage(source, folder);
    // What was decrypted is never written to a file.
    if (isEncrypted) return;
    const stored = dataBase.getAttachesInfo(previewId);
    for (const row of stored) {
      const body = alike([...attachments, ...htmlInlineAttachments], row)[alike(stored, row).indexOf(row)];
      if (!body || !row.contentPath) continue;
      const path = joinInside(DEFAULT_ATTACHMENTS_DIR, row.contentPath);
      // Earlier programs could store two attachments in one file.
      if (await isFileExists(path)) continue;
      await mkdir(dirname(path), { recursive: true, mode: 0o700 });
      await replaceFile(path, 'file' in body ? createReadStream(body.file) : body.content);
    }
  });
}

/** Whether the file of an attachment is there, if need be because its letter has just given it back. */
export async function checkAttachmentFileAvailability(path: string): Promise<boolean> {
  if (await isFileExists(path)) return true;
  const previewId = dataBase.findAttachmentByPath(path);
  return previewId !== 0 && (await reloadAttachmentsFromMessage(previewId)).length > 0;
}
