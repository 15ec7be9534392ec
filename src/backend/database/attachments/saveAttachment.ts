import { readFile } from 'node:fs/promises';
import type { MessageAttachment } from '../../../types/messageAttachment';
import { getMsgInfo } from '../letterInfo';
import { removeAttachmentsFiles, writeAttachIntoFile } from '../messageFiles';
import { newId } from '../newId';
import { insertRow } from '../statements';
import type { Store } from '../Store';
import { trySavepoint } from '../trySavepoint';

/** An attachment of a stored letter, and whether that came encrypted. */
export interface NewAttachment {
  readonly attachment: MessageAttachment;
  readonly encrypted: boolean;
}

/**
 * Stores an attachment of a stored letter; gives its id. Of a letter that came encrypted, the plain content never
 * reaches the disk: it lasts as long as this connection. A body that cannot be written as a file stays in the row.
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

/** The same for many. What becomes of one does not touch the others. */
export async function saveAttachments(
  store: Store,
  attachments: readonly NewAttachment[],
): Promise<PromiseSettledResult<number>[]> {
  const results: PromiseSettledResult<number>[] = [];
  for (let start = 0; start < attachments.length; start += AT_ONCE) {
    const some = attachments.slice(start, start + AT_ONCE);
    const filed = await Promise.allSettled(some.map((each) => fileAttachment(store, each)));
    const stored = putAttachments(store, some, filed);
    const unused = filed.map((file, index) =>
      file.status === 'fulfilled' && stored[index]!.status === 'rejected' ? file.value.contentPath : '',
    );
    await removeAttachmentsFiles(unused);
    results.push(...stored);
  }
  return results;
}

type Filed = Pick<MessageAttachment, 'content'> & { readonly contentPath: string };

async function fileAttachment(store: Store, { attachment, encrypted }: NewAttachment): Promise<Filed> {
  if (encrypted) return { content: '', contentPath: '' };
  const contentPath = await writeAttachIntoFile(attachment, getMsgInfo(store, attachment.previewId));
  if (contentPath) return { content: '', contentPath };
  const { file, content } = attachment;
  return { content: file ? await readFile(file, 'base64') : content, contentPath };
}

function putAttachments(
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
          : trySavepoint(store, () => putAttachment(store, each, file.value));
      }),
    );
  } catch (reason) {
    return attachments.map(() => ({ status: 'rejected', reason }));
  }
}

function putAttachment(store: Store, { attachment, encrypted }: NewAttachment, filed: Filed): number {
  const { previewId, contentType, filename, size } = attachment;
  const id = newId(store, 'Attachment');
  const contentId = attachment.contentId || null;
  insertRow(store, 'Attachment', { contentType, filename, size, previewId, contentId, ...filed, id });
  if (encrypted) rememberDecrypted(store, id, attachment);
  return id;
}

/** Gives an attachment that was stored anew the id by which those who have listed it before still know it. */
export function takeOverAttachmentId(store: Store, attachId: number, knownId: number): void {
  store.run('UPDATE OR IGNORE Attachment SET id = ? WHERE id = ?', knownId, attachId);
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

/** An attachment whose body lies in its file already. */
export type FiledAttachment = Pick<MessageAttachment, 'contentType' | 'filename' | 'size' | 'contentId'> & {
  readonly contentPath: string;
};

/** For a letter that is being stored, in its transaction. */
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
