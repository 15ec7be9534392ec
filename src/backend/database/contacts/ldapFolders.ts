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

/**
 * Stamp of the newest change in the unit that has been seen; empty before the first update. Earlier versions have left one for
 * directories whose people they could not store: while there is nobody, it says nothing.
 */
export const ldapGetModifyDate = (store: Store, path: string, profileId: number): string =>
  (store.row('SELECT 1 FROM tblLdapUser WHERE adressBookId = ? LIMIT 1', profileId) &&
    findFolder(store, path, profileId)?.lastUpdate) ||
  '';

/** Two directories may have units of one path: each keeps its own stamp. */
export function ldapSetModifyDate(store: Store, path: string, stamp: string, profileId: number): void {
  const id = findFolder(store, path, profileId)?.id;
  if (id) store.run('UPDATE tblLdapFolders SET lastUpdate = ? WHERE id = ?', stamp, id);
}

export const ldapFindRoot = (store: Store): Pick<LdapFolder, 'name' | 'path' | 'lastUpdate'>[] =>
  store.executeQuery('SELECT name, path, lastUpdate FROM tblLdapFolders WHERE parent = path ORDER BY id');

/** The units of one directory by their paths, in any letter case, as they are stored. */
export interface KnownFolders {
  readonly adressBookId: number;
  readonly paths: Map<string, string>;
}

/** For thousands of entries: looking through all units for each of them would cost the square of their number. */
export function readFolders(store: Store, adressBookId: number): KnownFolders {
  const query = 'SELECT path FROM tblLdapFolders WHERE adressBookId = ? ORDER BY id DESC';
  const stored = store.rows<{ path: string }>(query, adressBookId).map(({ path }) => path);
  const inAnyCase = stored.map((path) => [path.toLowerCase(), path] as const);
  return { adressBookId, paths: new Map([...inAnyCase, ...stored.map((path) => [path, path] as const)]) };
}

/** Makes the unit and all above it, as far as they are missing; gives its path as it is stored. */
export function ensureFolders(store: Store, path: string, folders: KnownFolders): string {
  const { adressBookId, paths } = folders;
  const known = paths.get(path) ?? paths.get(path.toLowerCase());
  if (known !== undefined) return known;
  const end = path.lastIndexOf('/');
  const name = path.slice(end + 1);
  const parent = end < 0 ? path : ensureFolders(store, path.slice(0, end), folders);
  const folder = { adressBookId, path: end < 0 ? path : `${parent}/${name}`, name, parent };
  insertRow(store, 'tblLdapFolders', folder);
  paths.set(path.toLowerCase(), folder.path).set(folder.path, folder.path);
  return folder.path;
}
