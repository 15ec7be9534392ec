import type { InlineImageRecord, StoredAttachment } from '../../../types/messageAttachment';
import { readAttachContentSync } from '../messageFiles';
import { newId } from '../newId';
import { hasRow, insertRow } from '../statements';
import type { Store } from '../Store';
import { readDecrypted } from './readAttachments';
import { saveAttachment } from './saveAttachment';

/** Pictures inside texts: of a stored letter, of a mail signature, or of a draft that has no stored row yet. */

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

/** The picture lasts as long as this connection: composing happens in one process. */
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
 * The picture of a letter with its content, or one that was put into a letter being written. Senders choose the content ids:
 * without the letter's id anybody could have a picture of another letter sent to him.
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

/** The content id of each attachment of the letter, null for one that has none; nothing without attachments. */
export function getAllMessageCids(store: Store, previewId: number): (string | null)[] | undefined {
  const rows = store.rows<{ contentId: string | null }>(
    'SELECT contentId FROM Attachment WHERE previewId = ? ORDER BY id',
    previewId,
  );
  return rows.length > 0 ? rows.map(({ contentId }) => contentId) : undefined;
}

type Bytes = Pick<StoredAttachment, 'id' | 'content' | 'contentPath'>;

/**
 * The bytes of a picture by its content id. Senders choose the id, and many call a picture "logo": only one of the letter with
 * the given id is taken, or one of the user's own signatures and drafts.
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

/** They stand in the row, in a file or, decrypted, in the memory of this connection. */
function bytesOf(store: Store, { id, content, contentPath }: Bytes): Uint8Array | undefined {
  if (content) return Buffer.from(content, 'base64');
  if (contentPath) return readAttachContentSync(contentPath);
  const decrypted = readDecrypted(store, id);
  return decrypted ? Buffer.from(decrypted, 'base64') : undefined;
}

/** Gives the pictures of a draft to its stored letter. One that the letter has already is not stored twice. */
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
