import type { StoredAttachment } from '../../../types/messageAttachment';
import { removeAttachmentsFiles } from '../messageFiles';
import { hasRow, LISTED } from '../statements';
import type { Store } from '../Store';

/**
 * Removes the rows of attachments; gives the files that no other attachment needs, to be removed after the
 * transaction.
 */
function take(store: Store, attachments: readonly Pick<StoredAttachment, 'id' | 'contentPath'>[]): string[] {
  if (attachments.length === 0) return [];
  const ids = JSON.stringify(attachments.map(({ id }) => id));
  store.run(`DELETE FROM AttachmentEncryptedContent WHERE attachId ${LISTED}`, ids);
  store.run(`DELETE FROM Attachment WHERE id ${LISTED}`, ids);
  const isNamed = (contentPath: string) =>
    hasRow(store, 'SELECT 1 FROM Attachment WHERE contentPath = ? LIMIT 1', contentPath);
  // Earlier programs could store two attachments in one file.
  return attachments.flatMap(({ contentPath }) => (contentPath && !isNamed(contentPath) ? contentPath : []));
}

const CHOSEN = 'SELECT id, contentPath FROM Attachment WHERE';

export const takeAttachments = (store: Store, previewIds: readonly number[]): string[] =>
  store.transaction(() =>
    take(store, store.rows(`${CHOSEN} previewId ${LISTED}`, JSON.stringify(previewIds))),
  );

/** Removes the letter's attachments; their files follow in the background. */
export function deleteAttachments(store: Store, previewId: number): void {
  store.transaction(() => {
    const files = takeAttachments(store, [previewId]);
    store.afterCommit(() => void removeAttachmentsFiles(files));
  });
}

/** Removes the letter's attachments and waits until their files are gone too. */
export const deleteAttachmentsAsync = async (store: Store, previewId: number): Promise<void> =>
  removeAttachmentsFiles(takeAttachments(store, [previewId]));

/** Removes one attachment with its file. */
export const deleteAttachment = async (store: Store, attachId: number): Promise<void> =>
  removeAttachmentsFiles(store.transaction(() => take(store, store.rows(`${CHOSEN} id = ?`, attachId))));

/** Removes a picture from the letter's text; other letters may have one of the same content id. */
export function removeMessageInlineAttach(store: Store, cid: string, previewId: number): void {
  store.transaction(() => {
    const query = `${CHOSEN} previewId = ? AND contentId = ?`;
    const files = take(store, store.rows(query, previewId, cid));
    store.afterCommit(() => void removeAttachmentsFiles(files));
  });
}

/** Forgets the plain contents of decrypted attachments, as when the certificate that opened them is removed. */
export async function clearDecryptedAttachesCache(store: Store): Promise<void> {
  store.executeCommand('DELETE FROM AttachmentEncryptedContent');
}
