import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { DEFAULT_MESSAGES_DIR } from '../../../constants/paths';
import { cleanFileName } from '../../files';
import type { Store } from '../Store';

interface KeptLetter {
  readonly id: number;
  readonly path: string;
  readonly accountId: number | null;
  /** The account that shows it: the one whose folder it lies in. */
  readonly holderId: number;
}

/** A letter that its server has, too. */
type FirstLetter = Pick<KeptLetter, 'id' | 'path'> & { readonly accountId: number };

/**
 * The first letter in each folder of files, the newest first. A removed account has left none of these. The path is that of the row with
 * the least number: https://sqlite.org/lang_select.html#bareagg
 */
const firstLetters = (store: Store): FirstLetter[] =>
  store.rows<FirstLetter>(
    `SELECT min(letter.id) AS id, contentPath AS path, letter.accountId
     FROM Message AS source CROSS JOIN Preview AS letter ON letter.id = source.previewId
     WHERE contentPath > '' AND letter.localMessage IS NOT 1 AND letter.accountId IN (SELECT id FROM MailAccount)
     GROUP BY letter.accountId, rtrim(contentPath, replace(replace(contentPath, '/', ''), '\\', '')) ORDER BY 1 DESC`,
  );

const partsOf = (path: string): string[] => path.split(/[\\/]/);

const isThere = ({ path }: { readonly path: string }): boolean =>
  existsSync(join(DEFAULT_MESSAGES_DIR, ...partsOf(path)));

/** Files are in a folder that is named after the address which their account had. */
const originOf = ({ accountId, path }: Pick<KeptLetter, 'accountId' | 'path'>): string =>
  `${accountId} ${partsOf(path)[0]}`;

/**
 * Earlier versions removed the files of an account that was deleted, and left what only this computer had of its letters. Later
 * accounts got its number and those of its folders: there they would show up, perhaps before somebody else's eyes. A letter that a rule
 * had put into a folder of another account still has its file, and belongs there.
 */
export function partFromRemoved(store: Store): void {
  const accounts = store.rows<{ email: string | null }>('SELECT email FROM MailAccount');
  const addresses = new Set(accounts.map(({ email }) => cleanFileName(email ?? '')));
  const isOfPresent = ({ path }: KeptLetter): boolean => addresses.has(partsOf(path)[0]!);
  const letters = store
    .rows<KeptLetter>(
      `SELECT letter.id, contentPath AS path, letter.accountId, coalesce(folder.accountId, letter.accountId) AS holderId
       FROM Message AS source CROSS JOIN Preview AS letter ON letter.id = source.previewId
         LEFT JOIN Folder AS folder ON folder.id = letter.folderId
       WHERE contentPath > '' AND letter.localMessage = 1 AND holderId IN (SELECT id FROM MailAccount)`,
    )
    .filter((letter) => letter.holderId !== letter.accountId || !isOfPresent(letter));
  const filed = new Set(letters.filter(isThere));
  const lost = letters.filter((letter) => !filed.has(letter) && !isOfPresent(letter));
  const removed = lost.length > 0 ? findRemoved(lost, Array.from(filed), firstLetters(store)) : [];
  store.transaction(() => {
    for (const { id } of removed)
      store.run('UPDATE Preview SET accountId = 0, folderId = -1, localMessage = 0 WHERE id = ?', id);
    for (const { id, accountId, holderId } of filed)
      if (accountId !== holderId) store.run('UPDATE Preview SET accountId = ? WHERE id = ?', holderId, id);
  });
}

/**
 * Files are missing for other reasons, too: only a part of them was copied, or somebody has tidied up after an account got another
 * address. So all else must be in its place, nothing of the account may have come from that address, and all of it must be newer.
 */
function findRemoved(
  lost: readonly KeptLetter[],
  filed: readonly KeptLetter[],
  others: readonly FirstLetter[],
): KeptLetter[] {
  if (!others.every(isThere)) return [];
  const origins = new Set([...filed, ...others].map(originOf));
  const firsts = new Map(others.map(({ accountId, id }) => [accountId, id]));
  return lost.filter(
    (letter) => !origins.has(originOf(letter)) && letter.id < (firsts.get(letter.holderId) ?? 0),
  );
}
