import type { Row } from '../schema';
import { hasRow, insertRow } from '../statements';
import type { Store } from '../Store';

/** The units of the directories. A path leads from the root down: "dc=ru/dc=office/ou=Sales". */
type LdapFolder = Row<'tblLdapFolders'>;

/** Stamp of the newest change in the unit that has been seen; empty before the first update. */
export const ldapGetModifyDate = (store: Store, path: string, profileId: number): string =>
  store.executeQuery<Pick<LdapFolder, 'lastUpdate'>>(
    'SELECT lastUpdate FROM tblLdapFolders WHERE path = ? AND adressBookId = ?',
    false,
    path,
    profileId,
  )[0]?.lastUpdate ?? '';

/** Two directories may have units of one path: each keeps its own stamp. */
export function ldapSetModifyDate(store: Store, path: string, stamp: string, profileId: number): void {
  store.run(
    'UPDATE tblLdapFolders SET lastUpdate = ? WHERE path = ? AND adressBookId = ?',
    stamp,
    path,
    profileId,
  );
}

export const ldapFindRoot = (store: Store): Pick<LdapFolder, 'name' | 'path' | 'lastUpdate'>[] =>
  store.executeQuery('SELECT name, path, lastUpdate FROM tblLdapFolders WHERE parent = path ORDER BY id');

/** Makes the unit and all above it, as far as they are missing. */
export function ensureFolders(store: Store, path: string, adressBookId: number): void {
  const query = 'SELECT 1 FROM tblLdapFolders WHERE path = ? AND adressBookId = ?';
  if (hasRow(store, query, path, adressBookId)) return;
  const end = path.lastIndexOf('/');
  const parent = end < 0 ? path : path.slice(0, end);
  if (end >= 0) ensureFolders(store, parent, adressBookId);
  insertRow(store, 'tblLdapFolders', { adressBookId, path, name: path.slice(end + 1), parent });
}
