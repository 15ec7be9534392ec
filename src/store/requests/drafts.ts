import { SECTION } from '../../constants/sections';
import type { MailMessage } from '../../types/mailMessage';
import { queryDatabase } from './database';

const ABOUT = { service: SECTION.mail, operation: 'Открытие черновика' };

type Draft = Pick<MailMessage, 'id' | 'Message_ID' | 'Folder_ID'>;

/** SQL condition: the letter was written on this computer. Fetched letters have a `verifyTime`. */
const IS_WRITTEN_HERE = `coalesce(signingTime, '') <> '' AND coalesce(verifyTime, '') = ''`;

/**
 * Returns the row id of a draft, or of its newest version that was saved on this computer since. Drafts from other programs are
 * separate letters, even if they have the same Message-ID.
 */
export async function newestVersion({ id, Message_ID, Folder_ID }: Draft): Promise<number> {
  if (!Message_ID) return id;
  const query = `SELECT max(id) AS id FROM Preview WHERE messageId = ? AND folderId = ? AND id >= ? AND ${IS_WRITTEN_HERE}
    AND NOT EXISTS (SELECT 1 FROM Preview WHERE id = ? AND NOT (${IS_WRITTEN_HERE}))`;
  const [row] = await queryDatabase<{ id: number | null }>(query, [Message_ID, Folder_ID, id, id], ABOUT);
  return row?.id ?? id;
}

/**
 * Whether another letter, in any folder or account, has the Message-ID of a draft, so that the draft needs a new one. Versions of
 * the draft do not count. If another computer has sent the draft, the sent letter does.
 */
export async function isMessageIdShared({ id, Message_ID }: Draft): Promise<boolean> {
  if (!Message_ID) return false;
  const query = `SELECT id, ${IS_WRITTEN_HERE} AS isOwn FROM Preview WHERE messageId = ?`;
  const found = await queryDatabase<{ id: number; isOwn: number }>(query, [Message_ID], ABOUT);
  return found.some((one) => one.id !== id) && found.some(({ isOwn }) => !isOwn);
}
