import { FolderFlag } from '../../../constants/mailFlags';
import type { MailMessage } from '../../../types/mailMessage';
import type { RootState } from '../../state';

/** Such a letter is written on, and each time it is stored it gets another row. */
export const isInDrafts = (
  { messages }: RootState,
  { profileId, Folder_ID }: Pick<MailMessage, 'profileId' | 'Folder_ID'>,
): boolean => {
  const folder = messages.folders[profileId]?.find(({ id }) => id === Folder_ID);
  return ((folder?.flags ?? 0) & FolderFlag.FolderFlagDrafts) !== 0;
};
