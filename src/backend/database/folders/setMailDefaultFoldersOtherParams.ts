import type { SpecialFolderInfo } from '../../../types/mailFolder';
import type { Store } from '../Store';

interface OtherParams {
  readonly mailDefaultFolders?: Readonly<Record<string, SpecialFolderInfo>>;
}

/** Puts the given special folders of the account in place of those of the same names; all else stays. */
export function setMailDefaultFoldersOtherParams(
  store: Store,
  accountId: number,
  updatedMailFolders: Readonly<Record<string, SpecialFolderInfo>>,
): void {
  store.transaction(() => {
    const [account] = store.executeQuery<{ otherParams: string | null }>(
      'SELECT otherParams FROM MailAccount WHERE id = ?',
      true,
      accountId,
    );
    if (!account) throw new Error(`account with id = ${accountId} is not found`);
    const otherParams = JSON.parse(account.otherParams || '{}') as OtherParams;
    const updated = Object.values(updatedMailFolders).map((folder) => [folder.name, { ...folder }]);
    const mailDefaultFolders = { ...otherParams.mailDefaultFolders, ...Object.fromEntries(updated) };
    store.executeCommand(
      'UPDATE MailAccount SET otherParams = ? WHERE id = ?',
      true,
      JSON.stringify({ ...otherParams, mailDefaultFolders }),
      accountId,
    );
  });
}
