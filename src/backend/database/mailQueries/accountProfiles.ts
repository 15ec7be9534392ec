import { fillProfileFromAccount, storedFolders } from '../../../shared/mail/mailAccounts';
import type { MailAccountParams, MailAccountProfile, MailAccountRecord } from '../../../types/mailAccount';
import { getMailAccounts } from '../accounts/findAccounts';
import { changeOtherParams } from '../accounts/otherParams';
import { retireUids } from '../messages/lostPopUids';
import { newId } from '../newId';
import { insertRow, updateRow } from '../statements';
import type { Store } from '../Store';
import { dbQuery, READING, SAVING } from './dbQuery';

export const getMailConnProfQuery = (store: Store): Promise<MailAccountProfile[]> =>
  dbQuery(store, READING, () => getMailAccounts(store));

/** Stores an account that the user has edited. Returns the number of changed rows, or the id of a new account. */
export const saveMailConnProfQuery = (
  store: Store,
  { connectionParams, editMode }: { connectionParams: MailAccountRecord; editMode: boolean },
): Promise<number> =>
  dbQuery(store, SAVING, () =>
    store.transaction(() => {
      // Periodic jobs skip accounts with many errors, so start counting again with the new settings.
      const profile = { ...fillProfileFromAccount(connectionParams), errorCount: 0 };
      if (!editMode) return insertRow(store, 'MailAccount', { ...profile, id: newId(store, 'MailAccount') });
      const { id = 0, otherParams: _, ...columns } = profile;
      const stored = getMailAccounts(store).find((account) => account.id === id);
      if (stored && serverOf(stored) !== serverOf(profile)) retireUids(store, id);
      changeOtherParams(store, id, (params) => mergeParams(params, connectionParams));
      return updateRow(store, 'MailAccount', { ...columns, id });
    }),
  );

/** Returns the name of the account's mail server, without the port: another port leads to the same mailbox. */
const serverOf = ({ imapServer }: Pick<MailAccountProfile, 'imapServer'>): string =>
  (imapServer ?? '').trim().toLowerCase();

/**
 * The form may hold outdated parameters, because rules, mailings and folders are also changed elsewhere. So only folders that the
 * user has changed in the form replace stored ones.
 */
function mergeParams(stored: MailAccountParams, account: MailAccountRecord): MailAccountParams {
  const { mailFolders = {}, capabilityCreateSpecialUse } = account.mailAccountConnectionParams;
  const changed = Object.fromEntries(Object.entries(mailFolders).filter(([, folder]) => folder.changed));
  return {
    ...stored,
    mailDefaultFolders: {
      ...storedFolders(mailFolders),
      ...stored.mailDefaultFolders,
      ...storedFolders(changed),
    },
    ...(capabilityCreateSpecialUse !== undefined && { capabilityCreateSpecialUse }),
  };
}
