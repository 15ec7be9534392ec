import { getEmail } from '../../../shared/mail/addresses';
import type { Store } from '../Store';
import { SEPARATE_FOLDER_FLAGS } from '../threads/findThreads';

const MOST_SHOWN = 4;

const CORRESPONDENTS = `SELECT contactEmail FROM Thread INDEXED BY thread_by_date
    CROSS JOIN ThreadByContact AS contact ON contact.threadId = Thread.id
  WHERE Thread.id IN (SELECT threadId FROM ThreadByFolder WHERE folderId IN (
    SELECT id FROM Folder WHERE accountId = ? AND coalesce(flags, 0) & ${SEPARATE_FOLDER_FLAGS} = 0))
  ORDER BY latestUpdate DESC LIMIT ?`;

/** Returns up to four latest correspondents of the account, as they are written in the letters. Each address is listed once. */
export function getContactsByRecentMessages(store: Store, accountId: number): { contactEmail: string }[] {
  const query = 'SELECT email FROM MailAccount WHERE id = ?';
  const account = store.row<{ email: string | null }>(query, accountId);
  const own = account?.email?.toLowerCase() ?? '';
  // The first 100 addresses of the latest conversations nearly always belong to enough people.
  for (let limit = 100; ; limit *= 100) {
    const rows = store.rows<{ contactEmail: string | null }>(CORRESPONDENTS, accountId, limit);
    const people = new Map<string, string>();
    for (const { contactEmail } of rows) {
      const address = getEmail(contactEmail ?? '').toLowerCase();
      if (address && address !== own && !people.has(address)) people.set(address, contactEmail!);
    }
    if (people.size >= MOST_SHOWN || rows.length < limit)
      return [...people.values()].slice(0, MOST_SHOWN).map((contactEmail) => ({ contactEmail }));
  }
}
