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
 * Reads the attachments of a letter from its source, stores them again and returns them with their contents. Never rejects: if
 * the letter cannot be read, returns an empty list and leaves the store unchanged.
 */
export async function reloadAttachmentsFromMessage(previewId: number): Promise<StoredAttachment[]> {
  try {
    return await inTempSubfolder(async (folder) => {
      const attachments = await takeOut(previewId, folder);
      if (!attachments) return [];
      const stored = await dataBase.getMessageAttachments(previewId);
      return Promise.all(
        stored.map((row, index) => {
          const place = withSameNameAndSize(stored.slice(0, index), row).length;
          return withContent(row, withSameNameAndSize(attachments, row)[place]);
        }),
      );
    });
  } catch (error) {
    return notRead(previewId, error);
  }
}

/** Like `reloadAttachmentsFromMessage`, but leaves large attachments in temporary files, which are deleted when `use` ends. */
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
    // Store all of them again, since files may be missing. Decrypted attachments have no files: their rows stay, as other
    // processes use them.
    const before = decryptResult ? [] : dataBase.getAttachesInfo(previewId);
    if (!decryptResult) await dataBase.deleteAttachmentsAsync(previewId);
    await saveMessageAttachments(previewId, attachments, decryptResult, htmlInlineAttachments);
    keepIds(before, dataBase.getAttachesInfo(previewId));
  }
  return [...attachments, ...htmlInlineAttachments];
}

/**
 * Restores the former ids, by which the window still names the attachments. Otherwise the window could get another attachment
 * with the same name and size.
 */
const keepIds = (before: readonly ListedAttachment[], now: readonly ListedAttachment[]): void =>
  dataBase.transaction(() => {
    for (const row of before) {
      const again = withSameNameAndSize(now, row)[withSameNameAndSize(before, row).indexOf(row)];
      if (again) dataBase.restoreAttachmentId(again.id, row.id);
    }
  });

/** Adds the content of large decrypted attachments: they are not stored, only the letter has them. */
const withContent = async (
  row: StoredAttachment,
  found: Attachment | undefined,
): Promise<StoredAttachment> =>
  !row.content && found && 'file' in found ? { ...row, content: await readFile(found.file, 'base64') } : row;

type Named = Pick<StoredAttachment, 'filename' | 'size'>;

/** Returns the attachments with the same name and size. Callers tell these apart by their order. */
export const withSameNameAndSize = <One extends Named>(
  all: readonly One[],
  { filename, size }: Partial<Named>,
): One[] => all.filter((one) => one.filename === filename && one.size === size);

/**
 * Whether an encrypted letter cannot be decrypted now, but could when its attachments were stored. Then those must be kept,
 * because the letter now shows only its encrypted envelope.
 */
function isOnlyEnvelope(previewId: number, { isEncrypted, decryptResult, attachments }: ParsedMessage) {
  if (!isEncrypted || decryptResult) return false;
  return dataBase
    .getAttachesInfo(previewId)
    .some(({ filename }) => !attachments.some((envelope) => envelope.filename === filename));
}

/**
 * Restores missing attachment files from the stored source of the letter, under the paths that the store has for them. Asks no
 * server.
 */
export async function restoreAttachmentFiles(previewId: number): Promise<void> {
  const source = await storedSource(previewId);
  if (!source) return;
  await inTempSubfolder(async (folder) => {
    const { attachments, htmlInlineAttachments, isEncrypted } = await parseMessage(source, folder);
    // Decrypted attachments are never written to a file.
    if (isEncrypted) return;
    const stored = dataBase.getAttachesInfo(previewId);
    for (const row of stored) {
      const body = withSameNameAndSize([...attachments, ...htmlInlineAttachments], row)[
        withSameNameAndSize(stored, row).indexOf(row)
      ];
      if (!body || !row.contentPath) continue;
      const path = joinInside(DEFAULT_ATTACHMENTS_DIR, row.contentPath);
      // Never overwrite a file: earlier versions of the program could store two attachments in the same one.
      if (await isFileExists(path)) continue;
      await mkdir(dirname(path), { recursive: true, mode: 0o700 });
      await replaceFile(path, 'file' in body ? createReadStream(body.file) : body.content);
    }
  });
}

/** Whether the file of an attachment exists. If not, tries to restore it from its letter. */
export async function checkAttachmentFileAvailability(path: string): Promise<boolean> {
  if (await isFileExists(path)) return true;
  const previewId = dataBase.findAttachmentByPath(path);
  return previewId !== 0 && (await reloadAttachmentsFromMessage(previewId)).length > 0;
}
