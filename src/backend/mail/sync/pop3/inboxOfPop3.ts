import { dataBase } from '../../../singletons';
import { createPop3Inbox } from '../../accounts/specialUseFolders';

const findInbox = (accountId: number): number | undefined =>
  dataBase.getFolderIdsByType({ Inbox: true }, accountId)[0];

/** The folder into which the letters of a POP3 account come. It is made when it is not there. */
export function inboxOfPop3(accountId: number): number {
  const failure = findInbox(accountId) ? undefined : createPop3Inbox(accountId);
  if (failure) throw failure;
  return findInbox(accountId)!;
}
