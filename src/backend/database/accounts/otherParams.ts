import type { MailAccountParams, MailAccountProfile } from '../../../types/mailAccount';
import type { SpecialFolderInfo } from '../../../types/mailFolder';
import type { MailingSettings, MailProcessingRule } from '../../../types/mailRules';
import type { Store } from '../Store';
import { getActiveMailAccounts, getLeftOutMailAccounts } from './findAccounts';

/**
 * Updates `otherParams` of an account in one transaction, so that processes do not overwrite each other's keys. Returns false if
 * the account does not exist.
 */
export function changeOtherParams(
  store: Store,
  accountId: number,
  change: (params: MailAccountParams) => MailAccountParams,
): boolean {
  return store.transaction(() => {
    const account = store.row<{ otherParams: string | null }>(
      'SELECT otherParams FROM MailAccount WHERE id = ?',
      accountId,
    );
    if (!account) return false;
    const params = change(readOtherParams(accountId, account.otherParams));
    store.run('UPDATE MailAccount SET otherParams = ? WHERE id = ?', JSON.stringify(params), accountId);
    return true;
  });
}

export function setMailProcessingRules(
  store: Store,
  accountId: number,
  mailProcessingRules: readonly MailProcessingRule[],
): void {
  if (!changeOtherParams(store, accountId, (params) => ({ ...params, mailProcessingRules })))
    throw new Error(`account with id = ${accountId} is not found`);
}

/** Adds special folders to the account, or replaces those with the same names. */
export function setMailDefaultFoldersOtherParams(
  store: Store,
  accountId: number,
  updatedMailFolders: Readonly<Record<string, SpecialFolderInfo>>,
): void {
  const updated = Object.values(updatedMailFolders).map((folder) => [folder.name, folder]);
  const isStored = changeOtherParams(store, accountId, (params) => ({
    ...params,
    mailDefaultFolders: { ...params.mailDefaultFolders, ...Object.fromEntries(updated) },
  }));
  if (!isStored) throw new Error(`account with id = ${accountId} is not found`);
}

const WITHOUT_FOLDERS: MailAccountParams = { capabilityCreateSpecialUse: false, mailDefaultFolders: {} };

export function saveMailingSettings(
  store: Store,
  accountId: number,
  mailingsSettings: readonly MailingSettings[],
): void {
  const isStored = changeOtherParams(store, accountId, (params) => ({
    ...WITHOUT_FOLDERS,
    ...params,
    mailingsSettings,
  }));
  if (!isStored) throw new Error(`Account with ID=${accountId} is not found`);
}

/** Returns the enabled mailings by account id, without accounts that have none. */
export function getActiveMailingSettings(store: Store): Record<number, MailingSettings[]> {
  const active = getActiveMailAccounts(store).map((account) => [account.id, mailingsOf(account)] as const);
  return Object.fromEntries(active.filter(([, mailings]) => mailings.length > 0));
}

const mailingsOf = ({ id, otherParams }: MailAccountProfile): MailingSettings[] =>
  (readOtherParams(id, otherParams).mailingsSettings ?? []).filter(({ enable }) => enable);

/** Returns enabled mailings that are stopped because the mail server rejects the login. */
export const getWaitingMailings = (
  store: Store,
): (Pick<MailingSettings, 'id' | 'name'> & { readonly email: string })[] =>
  getLeftOutMailAccounts(store).flatMap((account) =>
    mailingsOf(account).map(({ id, name }) => ({ id, name, email: account.email ?? '' })),
  );

interface Reading {
  readonly others: number;
  readonly own: number;
  readonly texts: Map<number, string | undefined>;
}

const lastReading = new WeakMap<Store, Reading>();

/**
 * Returns the stored text, or undefined if the account is deleted. Mail rules need it for every few letters, so it is cached
 * until this process or another one changes the database.
 */
export function getOtherParams(store: Store, accountId: number): string | undefined {
  const changes = 'SELECT data_version AS others, total_changes() AS own FROM pragma_data_version';
  const { others, own } = store.row<Pick<Reading, 'others' | 'own'>>(changes)!;
  const last = lastReading.get(store);
  const texts = last?.others === others && last.own === own ? last.texts : new Map<number, string>();
  if (!texts.has(accountId)) {
    const query = 'SELECT otherParams FROM MailAccount WHERE id = ? AND inactive <> 1';
    const account = store.row<{ otherParams: string | null }>(query, accountId);
    texts.set(accountId, account?.otherParams ?? undefined);
  }
  lastReading.set(store, { others, own, texts });
  return texts.get(accountId);
}

/**
 * Returns an empty object for invalid JSON, so that this account can still be saved and the mailings of other accounts continue.
 */
function readOtherParams(accountId: number, text: string | null): MailAccountParams {
  try {
    return (JSON.parse(text || '{}') as MailAccountParams | null) ?? {};
  } catch (error) {
    console.error(`The parameters of mail account ${accountId} cannot be read:`, error);
    return {};
  }
}
