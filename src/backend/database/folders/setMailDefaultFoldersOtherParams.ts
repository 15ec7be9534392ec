import type { SpecialFolderInfo } from '../../../types/mailFolder';
import { changeOtherParams } from '../accounts/otherParams';
import type { Store } from '../Store';

/** Puts the given special folders of the account in place of those of the same names; all else stays. */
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
