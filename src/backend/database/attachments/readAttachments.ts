import type { ListedAttachment, StoredAttachment } from '../../../types/messageAttachment';
import { attachRelativePathFromFullPath, readAttachContent } from '../messageFiles';
import { IN_JSON_LIST } from '../statements';
import type { Store } from '../Store';

export const getAttachesInfo = (store: Store, previewId: number): ListedAttachment[] =>
  store.rows(
    `SELECT id, previewId, filename, size, contentId, contentPath FROM Attachment
     WHERE previewId = ? ORDER BY id`,
    previewId,
  );

export const getMessageAttachmentsFilenames = async (
  store: Store,
  previewId: number,
): Promise<Pick<StoredAttachment, 'id' | 'filename'>[]> =>
  store.rows('SELECT id, filename FROM Attachment WHERE previewId = ? ORDER BY id', previewId);

/** Returns the content of an attachment that this connection has decrypted, as Base64, or an empty text. */
export const readDecrypted = (store: Store, attachId: number): string =>
  store.row<{ content: string | null }>(
    'SELECT content FROM AttachmentEncryptedContent WHERE attachId = ?',
    attachId,
  )?.content ?? '';

/** Returns the letter's attachments, or only those in `ids`, with their content. Content that cannot be read is empty. */
export function getMessageAttachments(
  store: Store,
  previewId: number,
  ids?: readonly number[],
): Promise<StoredAttachment[]> {
  // The unary plus makes SQLite search by id instead of reading all attachments of the letter, which may be thousands.
  const attachments = ids
    ? store.rows<StoredAttachment>(
        `SELECT * FROM Attachment WHERE id ${IN_JSON_LIST} AND +previewId = ? ORDER BY id`,
        JSON.stringify(ids),
        previewId,
      )
    : store.rows<StoredAttachment>('SELECT * FROM Attachment WHERE previewId = ? ORDER BY id', previewId);
  return Promise.all(
    attachments.map(async (attachment) => {
      const { id, content, contentPath } = attachment;
      if (content) return attachment;
      const read = contentPath ? await readAttachContent(contentPath) : readDecrypted(store, id);
      return { ...attachment, content: read };
    }),
  );
}

export const getMailAttachmentsCount = (store: Store): number =>
  store.row<{ count: number }>('SELECT count(*) AS count FROM Attachment')?.count ?? 0;

/** Returns the id of the letter whose attachment is stored at the path, or 0. */
export function findAttachmentByPath(store: Store, fullPath: string): number {
  const contentPath = attachRelativePathFromFullPath(fullPath);
  if (!contentPath) return 0;
  const query = 'SELECT previewId FROM Attachment WHERE contentPath = ? ORDER BY id LIMIT 1';
  return store.row<{ previewId: number | null }>(query, contentPath)?.previewId ?? 0;
}
