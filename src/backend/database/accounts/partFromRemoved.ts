import { existsSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import { DEFAULT_MESSAGES_DIR } from '../../../constants/paths';
import { cleanFileName } from '../../files';
import type { Store } from '../Store';

interface KeptLetter {
  readonly id: number;
  readonly contentPath: string;
  readonly email: string;
}

/**
 * The account's first letter. What was left of a removed one had come before it; later ones of another address were moved here, and
 * lost their files when their first account was removed.
 */
const firstOwn = (store: Store, email: string): number =>
  store.row<{ id: number | null }>(
    `SELECT min(previewId) AS id FROM Message
     WHERE (contentPath > @folder || '/' AND contentPath < @folder || '0')
       OR (contentPath > @folder || '\\' AND contentPath < @folder || ']')`,
    { folder: cleanFileName(email) },
  )?.id ?? Infinity;

/**
 * Earlier versions removed the files of an account that was deleted, and left what only this computer had of its letters. The next
 * account got its number and those of its folders: there they would show up, perhaps before somebody else's eyes. Files are named
 * after their account.
 */
export function partFromRemoved(store: Store): void {
  // Somebody may have brought along the database alone.
  if (!existsSync(DEFAULT_MESSAGES_DIR) || readdirSync(DEFAULT_MESSAGES_DIR).length === 0) return;
  const isOfRemoved = ({ contentPath, email }: KeptLetter): boolean => {
    const path = contentPath.split(/[\\/]/);
    return path[0] !== cleanFileName(email) && !existsSync(join(DEFAULT_MESSAGES_DIR, ...path));
  };
  const letters = store
    .rows<KeptLetter>(
      `SELECT letter.id, source.contentPath, account.email FROM Message AS source
       CROSS JOIN Preview AS letter ON letter.id = source.previewId JOIN MailAccount AS account ON account.id = letter.accountId
       WHERE source.contentPath > '' AND letter.localMessage = 1 AND account.email > ''`,
    )
    .filter(isOfRemoved);
  const firsts = new Map(
    Array.from(new Set(letters.map(({ email }) => email)), (email) => [email, firstOwn(store, email)]),
  );
  store.transaction(() => {
    for (const { id } of letters.filter((letter) => letter.id < firsts.get(letter.email)!))
      store.run('UPDATE Preview SET accountId = 0, folderId = -1, localMessage = 0 WHERE id = ?', id);
  });
}
