import { FolderFlag } from '../../../constants';
import { dataBase } from '../../singletons';

/** Whether the server of a POP3 account should have the letter: such servers have an inbox and nothing else. */
export const isInPopInbox = (previewId: number): boolean =>
  !dataBase.getMessageIsLocal(previewId) &&
  (dataBase.getMessageFolderFlags(previewId) & FolderFlag.FolderFlagInbox) !== 0;
