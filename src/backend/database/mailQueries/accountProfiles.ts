import { fillProfileFromAccount, storedFolders } from '../../../shared/mailAccounts';
import type { MailAccountParams, MailAccountProfile, MailAccountRecord } from '../../../types/mailAccount';
import { newId } from '../newId';
import { insertRow, updateRow } from '../statements';
import type { Store } from '../Store';
import { dbQuery, READING, SAVING } from './dbQuery';

/** All accounts but those of which only the saved letters are kept. */
export const getMailConnProfQuery = (store: Store): Promise<MailAccountProfile[]> =>
  dbQuery(store, READING, () =>
    store.executeQuery<MailAccountProfile>('SELECT * FROM MailAccount WHERE inactive <> 1 ORDER BY id', true),
  );

/** Stores an account as the user has edited it. Gives the number of changed rows, or the id of a new account. */
export const saveMailConnProfQuery = (
  store: Store,
  { connectionParams, editMode }: { connectionParams: MailAccountRecord; editMode: boolean },
): Promise<number> =>
  dbQuery(store, SAVING, () =>
    store.transaction(() => {
      // Saved settings are tried again at once, however often the earlier ones have failed.
      const profile = { ...fillProfileFromAccount(connectionParams), errorCount: 0 };
      if (!editMode) return insertRow(store, 'MailAccount', { ...profile, id: newId(store, 'MailAccount') });
      if (!profile.id) return 0;
      const otherParams = JSON.stringify(mergedParams(store, profile.id, connectionParams));
      return updateRow(store, 'MailAccount', { ...profile, id: profile.id, otherParams });
    }),
  );

/**
 * The form holds what the account kept when it was opened. Rules, mailings and folders have their own ways into the
 * store, so of the form only what the user has changed there is taken.
 */
function mergedParams(store: Store, id: number, account: MailAccountRecord): MailAccountParams {
  const { mailFolders = {}, capabilityCreateSpecialUse } = account.mailAccountConnectionParams;
  const [row] = store.executeQuery<{ otherParams: string | null }>(
    'SELECT otherParams FROM MailAccount WHERE id = ?',
    true,
    id,
  );
  const stored = JSON.parse(row?.otherParams || '{}') as MailAccountParams;
  const changed = Object.fromEntries(Object.entries(mailFolders).filter(([, folder]) => folder.changed));
  return {
    ...stored,
    mailDefaultFolders: {
      ...storedFolders(mailFolders),
      ...stored.mailDefaultFolders,
      ...storedFolders(changed),
    },
    capabilityCreateSpecialUse,
  };
}
