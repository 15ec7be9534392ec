/*
 * Queries the attachments that are stored as files, joined to their letters, folders and accounts,
 * and gets one row per file. Each row then becomes an entry with a full path, defaults for missing
 * values and the origin of the letter. The disk is not read, so an entry does not prove that its
 * file exists.
 */
import { dirname, extname, join } from 'node:path';
import { DEFAULT_ATTACHMENTS_DIR } from '../../../constants/paths';
import type { MailAttachmentEntry } from '../../../types/messageAttachment';
import type { Store } from '../Store';

interface ListedRow {
  readonly attachmentId: number;
  readonly previewId: number;
  readonly contentPath: string;
  readonly name: string | null;
  readonly size: number | null;
  readonly content: string | null;
  readonly contentId: string | null;
  readonly contentType: string | null;
  readonly date: string | null;
  readonly from: string | null;
  readonly subject: string | null;
  readonly accountName: string | null;
  readonly wasEncrypted: number | null;
}

/**
 * Returns the attachment files of all letters for the list of documents. A file that several attachments share is listed once.
 */
export async function getMailAttachmentsList(store: Store): Promise<MailAttachmentEntry[]> {
  // SQLite takes the plain columns of a group from the row that supplies the only `min()`: if
  // attachments 4 and 9 share a file, name and letter come from 4. `total()` covers the whole
  // group, so one encrypted letter is enough. The inner joins drop attachments without a letter,
  // folder or account.
  const rows = store.rows<ListedRow>(
    `SELECT min(file.id) AS attachmentId, file.previewId, file.contentPath, file.filename AS name, file.size, file.content, file.contentId,
       file.contentType, letter.date, letter."from", letter.subject, account.name AS accountName,
       total(letter.isEncrypted) > 0 AS wasEncrypted
     FROM Attachment AS file
       JOIN Preview AS letter ON letter.id = file.previewId
       JOIN Folder AS folder ON folder.id = letter.folderId
       JOIN MailAccount AS account ON account.id = folder.accountId
     WHERE file.contentPath <> ''
     GROUP BY file.contentPath`,
  );
  // The grouping makes `contentPath` unique in the result, so it can serve as the entry's id.
  return rows.map(({ contentPath, name, size, content, contentId, contentType, date, ...letter }) => ({
    id: contentPath,
    attachmentId: letter.attachmentId,
    previewId: letter.previewId,
    path: join(DEFAULT_ATTACHMENTS_DIR, contentPath),
    size: size ?? 0,
    name: name ?? '',
    dirname: dirname(contentPath),
    extname: extname(contentPath),
    birthtime: date ?? '',
    content,
    contentId,
    contentType,
    isOriginalFile: true,
    fromTmpDir: true,
    ...(letter.wasEncrypted === 1 && { wasEncrypted: true }),
    sourceMessageInfo: { from: letter.from, accountName: letter.accountName, subject: letter.subject },
  }));
}
