import type { Row } from '../schema';
import { insertRow } from '../statements';
import type { Store } from '../Store';

/** An organizational unit of a directory. Paths start at the root: "dc=ru/dc=office/ou=Sales". */
type LdapFolder = Row<'tblLdapFolders'>;

type Found = Pick<LdapFolder, 'id' | 'path' | 'lastUpdate'>;

/** Ignores case: the user and the directory may write the same path differently. */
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
 * Returns the time of the newest known change in the unit, or an empty text before the first sync. The stored time is ignored if
 * no contacts of the directory are stored: earlier versions stored it even if storing the contacts failed.
 */
export const ldapGetModifyDate = (store: Store, path: string, profileId: number): string =>
  (store.row('SELECT 1 FROM tblLdapUser WHERE adressBookId = ? LIMIT 1', profileId) &&
    findFolder(store, path, profileId)?.lastUpdate) ||
  '';

/** Two directories may have units with the same path, hence `profileId`. */
export function ldapSetModifyDate(store: Store, path: string, stamp: string, profileId: number): void {
  const id = findFolder(store, path, profileId)?.id;
  if (id) store.run('UPDATE tblLdapFolders SET lastUpdate = ? WHERE id = ?', stamp, id);
}

export const ldapFindRoot = (store: Store): Pick<LdapFolder, 'name' | 'path' | 'lastUpdate'>[] =>
  store.executeQuery('SELECT name, path, lastUpdate FROM tblLdapFolders WHERE parent = path ORDER BY id');

/**
 * The stored paths of a directory's organizational units. `paths` maps each stored path to itself, and its lower-case form to the
 * stored path.
 */
export interface KnownFolders {
  readonly adressBookId: number;
  readonly paths: Map<string, string>;
}

/** Reads all units at once. Searching them for each of thousands of entries would take quadratic time. */
export function readFolders(store: Store, adressBookId: number): KnownFolders {
  const query = 'SELECT path FROM tblLdapFolders WHERE adressBookId = ? ORDER BY id DESC';
  const stored = store.rows<{ path: string }>(query, adressBookId).map(({ path }) => path);
  const inAnyCase = stored.map((path) => [path.toLowerCase(), path] as const);
  return { adressBookId, paths: new Map([...inAnyCase, ...stored.map((path) => [path, path] as const)]) };
}

/** Stores the organizational unit `path` and its parents if they are missing. Returns the path in its stored letter case. */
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
