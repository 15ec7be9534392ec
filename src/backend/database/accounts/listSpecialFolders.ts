import { SPECIAL_FOLDERS } from '../../../constants';
import { getObjectEntries } from '../../../shared/objects';
import type { SpecialFolderInfo } from '../../../types/mailFolder';
import type { Row } from '../schema';
import type { Store } from '../Store';
import { setMailDefaultFoldersOtherParams } from './otherParams';

type Folder = Pick<Row<'Folder'>, 'flags' | 'local'>;

/**
 * Adds the list of special folders that accounts of early versions lack. Without it the user cannot create missing folders, and
 * an account without a drafts folder keeps no drafts.
 */
export function listSpecialFolders(store: Store): void {
  const accounts = store.rows<{ id: number }>(
    `SELECT id FROM MailAccount WHERE id IN (SELECT accountId FROM Folder)
       AND CASE WHEN coalesce(otherParams, '') = '' THEN 1 WHEN json_valid(otherParams)
         THEN coalesce(otherParams ->> '$.mailDefaultFolders', '{}') = '{}' END`,
  );
  for (const { id } of accounts) {
    const folders = store.rows<Folder>('SELECT flags, local FROM Folder WHERE accountId = ?', id);
    const listed = getObjectEntries(SPECIAL_FOLDERS).map(([name, flag]): [string, SpecialFolderInfo] => {
      const found = folders.find(({ flags }) => (flags ?? 0) & flag);
      const isThere = found !== undefined;
      const location = isThere && found.local !== 1 ? 'server' : 'local';
      return [name, { name, flag, required: isThere, enabled: isThere, changed: false, location }];
    });
    setMailDefaultFoldersOtherParams(store, id, Object.fromEntries(listed));
  }
}
