import type { MailMessage } from '../../types/mailMessage';
import { queryDatabase } from './database';

const ABOUT = { service: 'Почта', operation: 'Открытие черновика' };

/** The stored row of a draft's last version: while its server is slow or away, older ones stand beside it. */
export async function newestVersion({
  id,
  Message_ID,
  Folder_ID,
}: Pick<MailMessage, 'id' | 'Message_ID' | 'Folder_ID'>): Promise<number> {
  if (!Message_ID) return id;
  const query = 'SELECT max(id) AS id FROM Preview WHERE messageId = ? AND folderId = ?';
  const [row] = await queryDatabase<{ id: number | null }>(query, [Message_ID, Folder_ID], ABOUT);
  return row?.id ?? id;
}
