import { FolderFlag } from '../../../constants';
import { dataBase } from '../../singletons';

/** Whether a POP3 server should have the letter: such servers have an inbox and nothing else. */
export function isInPopInbox(previewId: number): boolean {
  const accountId = dataBase.getMessagePreviewInfoById(previewId)?.accountId;
  return (
    Boolean(accountId) &&
    dataBase.getMailAccount(accountId!).incomeProtocol === 'pop' &&
    !dataBase.getMessageIsLocal(previewId) &&
    (dataBase.getMessageFolderFlags(previewId) & FolderFlag.FolderFlagInbox) !== 0
  );
}
