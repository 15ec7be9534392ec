import type { ListedAttachment, StoredAttachment } from '../../../types/messageAttachment';
import { attachRelativePathFromFullPath, readAttachContent } from '../messageFiles';
import { LISTED } from '../statements';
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

/** The plain content of an attachment of a letter that this connection has decrypted. */
export const readDecrypted = (store: Store, attachId: number): string =>
  store.row<{ content: string | null }>(
    'SELECT content FROM AttachmentEncryptedContent WHERE attachId = ?',
    attachId,
  )?.content ?? '';

/** The letter's attachments, or some of them, with their contents; one whose content is not at hand has an empty one. */
export function getMessageAttachments(
  store: Store,
  previewId: number,
  ids?: readonly number[],
): Promise<StoredAttachment[]> {
  // The sign keeps the index of the letter out of it: one of thousands is found by its id.
  const attachments = ids
    ? store.rows<StoredAttachment>(
        `SELECT * FROM Attachment WHERE id ${LISTED} AND +previewId = ? ORDER BY id`,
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

/** The letter whose attachment is stored at the path; 0 when there is none. */
export function findAttachmentByPath(store: Store, fullPath: string): number {
  const contentPath = attachRelativePathFromFullPath(fullPath);
  if (!contentPath) return 0;
  const query = 'SELECT previewId FROM Attachment WHERE contentPath = ? ORDER BY id LIMIT 1';
  return store.row<{ previewId: number | null }>(query, contentPath)?.previewId ?? 0;
}
