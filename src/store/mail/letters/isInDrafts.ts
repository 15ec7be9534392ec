import { FolderFlag } from '../../../constants/mailFlags';
import type { MailMessage } from '../../../types/mailMessage';
import type { RootState } from '../../state';

/** Whether a letter is in the drafts folder. Such letters open for editing, and get a new row with each save. */
export const isInDrafts = (
  { messages }: RootState,
  { profileId, Folder_ID }: Pick<MailMessage, 'profileId' | 'Folder_ID'>,
): boolean => {
  const folder = messages.folders[profileId]?.find(({ id }) => id === Folder_ID);
  return ((folder?.flags ?? 0) & FolderFlag.FolderFlagDrafts) !== 0;
};
