/*
 * Turns the attachments of a parsed letter into files and the records that point to them, or
 * leaves nothing behind if one fails.
 */
import type { ParsedMessage } from '../../../../../platform/mail/parseMessage';
import type { FiledAttachment } from '../../../database/attachments/saveAttachment';
import {
  removeAttachmentsFiles,
  writeAttachIntoFile,
  type LetterPathInfo,
} from '../../../database/messageFiles';

/**
 * Writes the attachments of a letter to files, inline ones last. If one cannot be written, deletes the others and returns
 * undefined.
 */
export async function fileAttachments(
  { attachments, htmlInlineAttachments }: Pick<ParsedMessage, 'attachments' | 'htmlInlineAttachments'>,
  info: LetterPathInfo,
): Promise<readonly FiledAttachment[] | undefined> {
  const filed: FiledAttachment[] = [];
  for (const attachment of [...attachments, ...htmlInlineAttachments]) {
    const { filename, size, mimeType: contentType, contentID } = attachment;
    const contentPath = await writeAttachIntoFile(attachment, info);
    if (!contentPath) return discard(filed);
    // Position tells the two kinds apart: with 2 ordinary attachments, the third file is the first
    // to keep its Content-ID.
    const contentId = filed.length < attachments.length ? undefined : contentID;
    filed.push({ filename, size, contentType, contentId, contentPath });
  }
  return filed;
}

/**
 * Deletes files that no record will point to. It resolves to undefined, so `fileAttachments` can
 * return its result as the sign of failure.
 */
export async function discard(filed: readonly FiledAttachment[]): Promise<undefined> {
  await removeAttachmentsFiles(filed.map(({ contentPath }) => contentPath));
}
