import type { Row } from '../schema';
import { insertRow } from '../statements';
import type { Store } from '../Store';

/** The units of the directories. A path leads from the root down: "dc=ru/dc=office/ou=Sales". */
type LdapFolder = Row<'tblLdapFolders'>;

type Found = Pick<LdapFolder, 'id' | 'path' | 'lastUpdate'>;

/** Letter case says nothing in such a path: a user types it as he likes, and entries need not agree on it. */
function findFolder(store: Store, path: string, adressBookId: number): Found | undefined {
  const query = 'SELECT id, path, lastUpdate FROM tblLdapFolders WHERE adressBookId = ?';
  const exact = store.row<Found>(`${query} AND path = ? LIMIT 1`, adressBookId, path);
  if (exact) return exact;
  const wanted = path.toLowerCase();
  return store
    .rows<Found>(`${query} AND length(path) = ? ORDER BY id`, adressBookId, path.length)
    .find((folder) => folder.path.toLowerCase() === wanted);
}

/** Stamp of the newest change in the unit that has been seen; empty before the first update. */
export const ldapGetModifyDate = (store: Store, path: string, profileId: number): string =>
  findFolder(store, path, profileId)?.lastUpdate ?? '';

/** Two directories may have units of one path: each keeps its own stamp. */
export function ldapSetModifyDate(store: Store, path: string, stamp: string, profileId: number): void {
  const id = findFolder(store, path, profileId)?.id;
  if (id) store.run('UPDATE tblLdapFolders SET lastUpdate = ? WHERE id = ?', stamp, id);
}

export const ldapFindRoot = (store: Store): Pick<LdapFolder, 'name' | 'path' | 'lastUpdate'>[] =>
  store.executeQuery('SELECT name, path, lastUpdate FROM tblLdapFolders WHERE parent = path ORDER BY id');

/** Makes the unit and all above it, as far as they are missing; gives its path as it is stored. */
export function ensureFolders(store: Store, path: string, adressBookId: number): string {
  const known = findFolder(store, path, adressBookId);
  if (known) return known.path;
  const end = path.lastIndexOf('/');
  const name = path.slice(end + 1);
  const parent = end < 0 ? path : ensureFolders(store, path.slice(0, end), adressBookId);
  const folder = { adressBookId, path: end < 0 ? path : `${parent}/${name}`, name, parent };
  insertRow(store, 'tblLdapFolders', folder);
  return folder.path;
}
