import { FolderFlag, MessageFlag } from '../../../constants';
import type { RecievedInfo } from '../../../types/mailResults';
import { dataBase } from '../../singletons';

/** A letter that has come, and who has written it about what. */
export interface Arrival extends RecievedInfo {
  readonly previewId: number;
}

/** Nobody waits for letters in them. */
const WITHOUT_NEWS =
  FolderFlag.FolderFlagSentMail |
  FolderFlag.FolderFlagDrafts |
  FolderFlag.FolderFlagTrash |
  FolderFlag.FolderFlagSpam;

/** What the user is told of at the end of a run: by then a rule, another program or he himself may have read letters. */
export const newsOf = (letters: readonly Arrival[]): RecievedInfo[] =>
  letters.flatMap(({ previewId, ...info }) => {
    const flags = dataBase.getPreviewFlags(previewId) ?? MessageFlag.MessageFlagSeen;
    const isRead = (flags & MessageFlag.MessageFlagSeen) !== 0;
    return isRead || dataBase.getMessageFolderFlags(previewId) & WITHOUT_NEWS ? [] : info;
  });
