import type { StoredAttachment } from '../../../types/messageAttachment';
import { removeAttachmentsFiles } from '../messageFiles';
import { hasRow, IN_JSON_LIST } from '../statements';
import type { Store } from '../Store';

/** Deletes the rows of attachments. Returns the files that no other attachment uses, to be deleted after the transaction. */
function deleteRows(
  store: Store,
  attachments: readonly Pick<StoredAttachment, 'id' | 'contentPath'>[],
): string[] {
  if (attachments.length === 0) return [];
  const ids = JSON.stringify(attachments.map(({ id }) => id));
  store.run(`DELETE FROM AttachmentEncryptedContent WHERE attachId ${IN_JSON_LIST}`, ids);
  store.run(`DELETE FROM Attachment WHERE id ${IN_JSON_LIST}`, ids);
  const isNamed = (contentPath: string) =>
    hasRow(store, 'SELECT 1 FROM Attachment WHERE contentPath = ? LIMIT 1', contentPath);
  // Skip files that other rows still use: earlier versions could store two attachments in one file.
  return attachments.flatMap(({ contentPath }) => (contentPath && !isNamed(contentPath) ? contentPath : []));
}

const CHOSEN = 'SELECT id, contentPath FROM Attachment WHERE';

export const deleteAttachmentRows = (store: Store, previewIds: readonly number[]): string[] =>
  store.transaction(() =>
    deleteRows(store, store.rows(`${CHOSEN} previewId ${IN_JSON_LIST}`, JSON.stringify(previewIds))),
  );

/** Deletes the letter's attachments. Their files are deleted in the background. */
export function deleteAttachments(store: Store, previewId: number): void {
  store.transaction(() => {
    const files = deleteAttachmentRows(store, [previewId]);
    store.afterCommit(() => void removeAttachmentsFiles(files));
  });
}

/** Deletes the letter's attachments and waits until their files are deleted too. */
export const deleteAttachmentsAsync = async (store: Store, previewId: number): Promise<void> =>
  removeAttachmentsFiles(deleteAttachmentRows(store, [previewId]));

/** Deletes one attachment and its file. */
export const deleteAttachment = async (store: Store, attachId: number): Promise<void> =>
  removeAttachmentsFiles(
    store.transaction(() => deleteRows(store, store.rows(`${CHOSEN} id = ?`, attachId))),
  );

/** Deletes an inline image of one letter. Other letters may have images with the same content id. */
export function removeMessageInlineAttach(store: Store, cid: string, previewId: number): void {
  store.transaction(() => {
    const query = `${CHOSEN} previewId = ? AND contentId = ?`;
    const files = deleteRows(store, store.rows(query, previewId, cid));
    store.afterCommit(() => void removeAttachmentsFiles(files));
  });
}

/** Deletes the cached content of decrypted attachments, for example when the user deletes a certificate. */
export async function clearDecryptedAttachesCache(store: Store): Promise<void> {
  store.executeCommand('DELETE FROM AttachmentEncryptedContent');
}
