import { readFile } from 'node:fs/promises';
import type { MessageAttachment } from '../../../types/messageAttachment';
import { getMsgInfo } from '../letterInfo';
import { removeAttachmentsFiles, writeAttachIntoFile } from '../messageFiles';
import { newId } from '../newId';
import { insertRow } from '../statements';
import type { Store } from '../Store';
import { trySavepoint } from '../trySavepoint';

/** An attachment of a stored letter. `encrypted` tells whether the letter arrived encrypted. */
export interface NewAttachment {
  readonly attachment: MessageAttachment;
  readonly encrypted: boolean;
}

/**
 * Stores an attachment of a stored letter and returns its id. If the letter arrived encrypted, the content is never written to
 * the disk: it is kept in memory, at most until the connection closes. Other content is stored in the row if its file cannot be
 * written.
 */
export async function saveAttachment(
  store: Store,
  attachment: MessageAttachment,
  encrypted: boolean,
): Promise<number> {
  const [saved] = await saveAttachments(store, [{ attachment, encrypted }]);
  if (saved!.status === 'rejected') throw saved!.reason;
  return saved!.value;
}

/** How many attachments share one transaction. */
const AT_ONCE = 50;

/** Stores many attachments. If one cannot be stored, the others still are. */
export async function saveAttachments(
  store: Store,
  attachments: readonly NewAttachment[],
): Promise<PromiseSettledResult<number>[]> {
  const results: PromiseSettledResult<number>[] = [];
  for (let start = 0; start < attachments.length; start += AT_ONCE) {
    const some = attachments.slice(start, start + AT_ONCE);
    const filed = await Promise.allSettled(some.map((each) => writeAttachmentFile(store, each)));
    const stored = insertAttachments(store, some, filed);
    const unused = filed.map((file, index) =>
      file.status === 'fulfilled' && stored[index]!.status === 'rejected' ? file.value.contentPath : '',
    );
    await removeAttachmentsFiles(unused);
    results.push(...stored);
  }
  return results;
}

type Filed = Pick<MessageAttachment, 'content'> & { readonly contentPath: string };

async function writeAttachmentFile(store: Store, { attachment, encrypted }: NewAttachment): Promise<Filed> {
  if (encrypted) return { content: '', contentPath: '' };
  const contentPath = await writeAttachIntoFile(attachment, getMsgInfo(store, attachment.previewId));
  if (contentPath) return { content: '', contentPath };
  const { file, content } = attachment;
  return { content: file ? await readFile(file, 'base64') : content, contentPath };
}

function insertAttachments(
  store: Store,
  attachments: readonly NewAttachment[],
  filed: readonly PromiseSettledResult<Filed>[],
): PromiseSettledResult<number>[] {
  try {
    return store.transaction(() =>
      attachments.map((each, index) => {
        const file = filed[index]!;
        return file.status === 'rejected'
          ? file
          : trySavepoint(store, () => insertAttachment(store, each, file.value));
      }),
    );
  } catch (reason) {
    return attachments.map(() => ({ status: 'rejected', reason }));
  }
}

function insertAttachment(store: Store, { attachment, encrypted }: NewAttachment, filed: Filed): number {
  const { previewId, contentType, filename, size } = attachment;
  const id = newId(store, 'Attachment');
  const contentId = attachment.contentId || null;
  insertRow(store, 'Attachment', { contentType, filename, size, previewId, contentId, ...filed, id });
  if (encrypted) rememberDecrypted(store, id, attachment);
  return id;
}

/** Gives an attachment that was stored again its former id, which the window still uses. */
export function restoreAttachmentId(store: Store, attachId: number, knownId: number): void {
  store.run('UPDATE OR IGNORE Attachment SET id = ? WHERE id = ?', knownId, attachId);
}

/** Keeps the decrypted content of an attachment in memory, at most until the connection closes. */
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

/** An attachment whose file is already written. */
export type FiledAttachment = Pick<MessageAttachment, 'contentType' | 'filename' | 'size' | 'contentId'> & {
  readonly contentPath: string;
};

/** Stores attachments whose files are already written. Call this in the transaction that stores the letter. */
export function addFiledAttachments(
  store: Store,
  previewId: number,
  attachments: readonly FiledAttachment[],
): void {
  for (const { contentId, ...rest } of attachments)
    insertRow(store, 'Attachment', {
      ...{ ...rest, previewId, content: '', contentId: contentId || null },
      id: newId(store, 'Attachment'),
    });
}

export function updateMsgAttachCount(store: Store, previewId: number, count?: number): void {
  store.run('UPDATE Preview SET containAttachments = ? WHERE id = ?', count ?? 0, previewId);
}
