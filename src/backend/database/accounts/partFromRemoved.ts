import { existsSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import { DEFAULT_MESSAGES_DIR } from '../../../constants/paths';
import { cleanFileName } from '../../files';
import type { Store } from '../Store';

interface KeptLetter {
  readonly id: number;
  readonly contentPath: string;
  /** Null when its account has gone. */
  readonly email: string | null;
  /** The account whose folder it lies in, when that is another one. */
  readonly holderId: number | null;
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
 * Earlier versions removed the files of an account that was deleted, and left what only this computer had of its letters. Later
 * accounts got its number and those of its folders: there they would show up, perhaps before somebody else's eyes. Files are named
 * after their account. A letter that a rule had put into a folder of another account still has its file, and belongs there.
 */
export function partFromRemoved(store: Store): void {
  // Somebody may have brought along the database alone.
  if (!existsSync(DEFAULT_MESSAGES_DIR) || readdirSync(DEFAULT_MESSAGES_DIR).length === 0) return;
  const letters = store.rows<KeptLetter>(
    `SELECT letter.id, source.contentPath, account.email, nullif(folder.accountId, letter.accountId) AS holderId
     FROM Message AS source CROSS JOIN Preview AS letter ON letter.id = source.previewId
       LEFT JOIN MailAccount AS account ON account.id = letter.accountId LEFT JOIN Folder AS folder ON folder.id = letter.folderId
     WHERE source.contentPath > '' AND letter.localMessage = 1 AND (account.email > '' OR (account.id IS NULL AND folder.id IS NOT NULL))`,
  );
  const hasFile = ({ contentPath }: KeptLetter): boolean =>
    existsSync(join(DEFAULT_MESSAGES_DIR, ...contentPath.split(/[\\/]/)));
  const isNamedAfter = ({ contentPath }: KeptLetter, email: string): boolean =>
    contentPath.split(/[\\/]/)[0] === cleanFileName(email);
  const firsts = new Map<string, number>();
  const isOfRemoved = (letter: KeptLetter): boolean => {
    const { id, email } = letter;
    if (!email) return true;
    if (isNamedAfter(letter, email)) return false;
    if (!firsts.has(email)) firsts.set(email, firstOwn(store, email));
    return id < firsts.get(email)!;
  };
  store.transaction(() => {
    for (const letter of letters) {
      const { id, holderId } = letter;
      if (hasFile(letter)) {
        if (holderId !== null) store.run('UPDATE Preview SET accountId = ? WHERE id = ?', holderId, id);
      } else if (isOfRemoved(letter))
        store.run('UPDATE Preview SET accountId = 0, folderId = -1, localMessage = 0 WHERE id = ?', id);
      // Its folder has gone, and another account has got the number.
      else if (holderId !== null) store.run('UPDATE Preview SET folderId = 0 WHERE id = ?', id);
    }
  });
}
