import { readFile } from 'node:fs/promises';
import type { MessageAttachment } from '../../../types/messageAttachment';
import { getMsgInfo } from '../letterInfo';
import { removeAttachmentsFiles, writeAttachIntoFile } from '../messageFiles';
import { newId } from '../newId';
import { insertRow } from '../statements';
import type { Store } from '../Store';

/**
 * Stores an attachment of a stored letter; gives its id. Of a letter that came encrypted, the plain content never
 * reaches the disk: it lasts as long as this connection. A body that cannot be written as a file stays in the row.
 */
export async function saveAttachment(
  store: Store,
  attachment: MessageAttachment,
  encrypted: boolean,
): Promise<number> {
  const { previewId, contentType, filename, file, content, size } = attachment;
  const contentId = attachment.contentId || null;
  const contentPath = encrypted ? '' : await writeAttachIntoFile(attachment, getMsgInfo(store, previewId));
  const inRow = encrypted || contentPath ? '' : file ? await readFile(file, 'base64') : content;
  try {
    return store.transaction(() => {
      const id = newId(store, 'Attachment');
      const row = { contentType, filename, size, previewId, contentId, contentPath };
      insertRow(store, 'Attachment', { ...row, content: inRow, id });
      if (encrypted) rememberDecrypted(store, id, attachment);
      return id;
    });
  } catch (error) {
    await removeAttachmentsFiles([contentPath]);
    throw error;
  }
}

/** Gives a stored attachment its plain content for as long as this connection lasts. */
export function rememberDecrypted(
  store: Store,
  attachId: number,
  { content, size, contentId }: Pick<MessageAttachment, 'content' | 'size' | 'contentId'>,
): void {
  if (!content) return;
  store.run('DELETE FROM AttachmentEncryptedContent WHERE attachId = ?', attachId);
  store.run(
    'INSERT INTO AttachmentEncryptedContent (attachId, content, size, contentId) VALUES (?, ?, ?, ?)',
    [attachId, content, size, contentId ?? ''],
  );
}

export function updateMsgAttachCount(store: Store, previewId: number, count?: number): void {
  store.run('UPDATE Preview SET containAttachments = ? WHERE id = ?', count ?? 0, previewId);
}
