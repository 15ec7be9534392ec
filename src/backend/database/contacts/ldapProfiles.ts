import { SyncFailed } from '../../../constants/addressBooks';
import { SECTION } from '../../../constants/sections';
import type { LdapProfile } from '../../../types/contacts';
import { asErrorMsg } from '../../failure';
import type { Store } from '../Store';

export const getAllLdapProfiles = (store: Store): LdapProfile[] =>
  store.executeQuery('SELECT * FROM ldap_connection_params ORDER BY id');

interface Update {
  readonly column: 'searchBase' | 'lastUpdate';
  readonly value: string;
  readonly title: string;
}

/** Updates a column. A failed write is only logged, because it merely causes one unnecessary request to the directory. */
function update(store: Store, functionName: string, id: number, { column, value, title }: Update): void {
  if (!id)
    throw asErrorMsg(new Error('The profile has no id'), functionName, {
      title,
      service: SECTION.contacts,
      operation: 'Обновление в базе данных',
    });
  store.executeCommand(`UPDATE ldap_connection_params SET ${column} = ? WHERE id = ?`, false, value, id);
}

export const updateLdapProfileSearchBase = (store: Store, id: number, searchBase: string): void =>
  update(store, 'updateLdapProfileSearchBase', id, {
    column: 'searchBase',
    value: searchBase,
    title: 'Не удалось обновить базу поиска LDAP профиля',
  });

/** Stores the current time as the start of the last sync. */
export const updateLdapProfileUpdateDate = (store: Store, id: number): void =>
  update(store, 'updateLdapProfileUpdateDate', id, {
    column: 'lastUpdate',
    value: String(Math.floor(Date.now() / 1000)),
    title: 'Не удалось обновить дату обновления профиля',
  });

/** Marks the sync as unfinished, until `setLdapSyncFailFlag` stores its result. */
export function markLdapSyncUnfinished(store: Store, id: number): void {
  store.run('UPDATE ldap_connection_params SET syncFailed = ? WHERE id = ?', SyncFailed.unfinished, id);
}

export function setLdapSyncFailFlag(store: Store, id: number, hasFailed: boolean): void {
  store.run('UPDATE ldap_connection_params SET syncFailed = ? WHERE id = ?', hasFailed, id);
}
