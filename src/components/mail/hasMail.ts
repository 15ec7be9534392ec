import { FolderSubtype } from '../../constants/mailFlags';
import type { RootState } from '../../store/state';

/** Whether there is a mail account, or saved letters of a removed one. */
export const selectHasMail = ({ mailAccounts, messages }: RootState): boolean =>
  mailAccounts.mailAccounts.length > 0 ||
  (messages.virtualFolders[FolderSubtype.localMail]?.messageCount ?? 0) > 0;
