import { SECTION } from '../../constants/sections';
import type { MailMessage } from '../../types/mailMessage';
import { queryDatabase } from './database';

const ABOUT = { service: SECTION.mail, operation: 'Открытие черновика' };

type Draft = Pick<MailMessage, 'id' | 'Message_ID' | 'Folder_ID'>;

/** Letters that came from elsewhere were checked when they were fetched. */
const IS_WRITTEN_HERE = `coalesce(signingTime, '') <> '' AND coalesce(verifyTime, '') = ''`;

/**
 * The stored row of a draft, or of the version that was written here in its place meanwhile. Drafts of other programs are no
 * versions of each other, although several may have one Message-ID.
 */
export async function newestVersion({ id, Message_ID, Folder_ID }: Draft): Promise<number> {
  if (!Message_ID) return id;
  const query = `SELECT max(id) AS id FROM Preview WHERE messageId = ? AND folderId = ? AND id >= ? AND ${IS_WRITTEN_HERE}
    AND NOT EXISTS (SELECT 1 FROM Preview WHERE id = ? AND NOT (${IS_WRITTEN_HERE}))`;
  const [row] = await queryDatabase<{ id: number | null }>(query, [Message_ID, Folder_ID, id, id], ABOUT);
  return row?.id ?? id;
}

/**
 * Whether another letter than a version of it has the Message-ID of a draft, be it in the trash or in another account. The draft itself
 * may have gone since it was opened, as when another computer has sent it.
 */
export async function isMessageIdShared({ id, Message_ID }: Draft): Promise<boolean> {
  if (!Message_ID) return false;
  const query = `SELECT id, ${IS_WRITTEN_HERE} AS isOwn FROM Preview WHERE messageId = ?`;
  const found = await queryDatabase<{ id: number; isOwn: number }>(query, [Message_ID], ABOUT);
  return found.some((one) => one.id !== id) && found.some(({ isOwn }) => !isOwn);
}
