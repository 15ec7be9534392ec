import { dataBase } from '../../../singletons';
import { createPop3Inbox } from '../../accounts/specialUseFolders';

const findInbox = (accountId: number): number | undefined =>
  dataBase.getFolderIdsByType({ Inbox: true }, accountId)[0];

/** Returns the id of the inbox of a POP3 account. Creates the folder if it is missing. */
export function inboxOfPop3(accountId: number): number {
  const failure = findInbox(accountId) ? undefined : createPop3Inbox(accountId);
  if (failure) throw failure;
  return findInbox(accountId)!;
}
