import type { InlineImageRecord, StoredAttachment } from '../../../types/messageAttachment';
import { readAttachContentSync } from '../messageFiles';
import { newId } from '../newId';
import { hasRow, insertRow } from '../statements';
import type { Store } from '../Store';
import { readDecrypted } from './readAttachments';
import { saveAttachment } from './saveAttachment';

/** Inline images of stored letters, of mail signatures, and of drafts that are not stored yet. */

export function saveSignInlineAttach(store: Store, image: InlineImageRecord): void {
  insertRow(store, 'MailAccountsSignAttach', image);
}

const asAttachment = ({ name, contentType, content, size, contentId }: InlineImageRecord) => ({
  filename: name,
  contentType,
  content,
  size,
  contentId,
});

export function saveMessageInlineAttach(store: Store, image: InlineImageRecord, previewId: number): void {
  store.transaction(() => {
    insertRow(store, 'Attachment', { ...asAttachment(image), previewId, id: newId(store, 'Attachment') });
  });
}

/** `DraftAttachment` is a temporary table of this connection. That is enough, as only the main process uses these images. */
export function saveMessageDraftInlineAttach(
  store: Store,
  image: InlineImageRecord,
  messageId: string,
): void {
  insertRow(store, 'DraftAttachment', { ...asAttachment(image), messageId });
}

const PICTURE = 'contentType, content, size, contentId';

export const getSignInlineAttach = (
  store: Store,
  cid: string,
): Omit<InlineImageRecord, 'mailAccountId' | 'signId'> | undefined =>
  store.executeQuery<InlineImageRecord>(
    `SELECT ${PICTURE}, name FROM MailAccountsSignAttach WHERE contentId = ? ORDER BY id LIMIT 1`,
    false,
    cid,
  )[0];

type StoredPicture = Omit<InlineImageRecord, 'mailAccountId' | 'signId'> & {
  readonly contentPath: string | null;
};

/**
 * Returns an inline image of the letter, or one that was inserted into a draft. Other letters are not searched: senders choose
 * the content ids, and could make the user send them an image from another letter.
 */
export function getMessageInlineAttach(
  store: Store,
  cid: string,
  previewId: number,
): StoredPicture | undefined {
  const find = (table: 'Attachment' | 'DraftAttachment', condition = '') =>
    store.executeQuery<StoredPicture & Pick<StoredAttachment, 'id'>>(
      `SELECT id, ${PICTURE}, filename AS name, contentPath FROM ${table}
       WHERE contentId = @cid ${condition} ORDER BY id LIMIT 1`,
      false,
      { cid, previewId },
    )[0];
  const found = find('Attachment', 'AND previewId = @previewId') ?? find('DraftAttachment');
  if (!found) return undefined;
  const { id: _, ...picture } = found;
  return { ...picture, content: Buffer.from(bytesOf(store, found) ?? []).toString('base64') };
}

/** Returns the content id of each attachment (null if it has none), or undefined if the letter has no attachments. */
export function getAllMessageCids(store: Store, previewId: number): (string | null)[] | undefined {
  const rows = store.rows<{ contentId: string | null }>(
    'SELECT contentId FROM Attachment WHERE previewId = ? ORDER BY id',
    previewId,
  );
  return rows.length > 0 ? rows.map(({ contentId }) => contentId) : undefined;
}

type Bytes = Pick<StoredAttachment, 'id' | 'content' | 'contentPath'>;

/**
 * Returns the bytes of an inline image of the letter, or of the user's own signatures and drafts. Other letters are not searched,
 * because many senders use the same content id, such as "logo".
 */
export function getInlineAttachmentByCid(
  store: Store,
  cid: string,
  previewId?: number,
): Uint8Array | undefined {
  const find = (from: string) =>
    store.executeQuery<Bytes>(`${from} ORDER BY id LIMIT 1`, false, { cid, previewId })[0];
  const stored =
    (previewId &&
      find(
        'SELECT id, content, contentPath FROM Attachment WHERE contentId = @cid AND previewId = @previewId',
      )) ||
    find('SELECT 0 AS id, content, NULL AS contentPath FROM MailAccountsSignAttach WHERE contentId = @cid') ||
    find('SELECT 0 AS id, content, contentPath FROM DraftAttachment WHERE contentId = @cid');
  return stored && bytesOf(store, stored);
}

/** The content is in the row, in a file or, if it was decrypted, in a temporary table. */
function bytesOf(store: Store, { id, content, contentPath }: Bytes): Uint8Array | undefined {
  if (content) return Buffer.from(content, 'base64');
  if (contentPath) return readAttachContentSync(contentPath);
  const decrypted = readDecrypted(store, id);
  return decrypted ? Buffer.from(decrypted, 'base64') : undefined;
}

/** Moves the inline images of a draft to its stored letter, except those that the letter already has. */
export async function saveDraftInlineAttachments(
  store: Store,
  previewId: number,
  messageId: string,
): Promise<void> {
  const drafts = store.rows<StoredAttachment>(
    'SELECT * FROM DraftAttachment WHERE messageId = ? ORDER BY id',
    messageId,
  );
  for (const { id, ...draft } of drafts) {
    const isStored = hasRow(
      store,
      `SELECT 1 FROM Attachment
       WHERE previewId = ? AND coalesce(contentId, '') = ? AND coalesce(filename, '') = ?`,
      [previewId, draft.contentId ?? '', draft.filename ?? ''],
    );
    if (!isStored) await saveAttachment(store, { ...draft, previewId }, false);
    store.run('DELETE FROM DraftAttachment WHERE id = ?', id);
  }
}
