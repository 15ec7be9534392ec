import { FolderSubtype } from '../../constants/mailFlags';
import type { RootState } from '../../store/state';

/** There is an account, or letters that one has left behind. */
export const selectHasMail = ({ mailAccounts, messages }: RootState): boolean =>
  mailAccounts.mailAccounts.length > 0 ||
  (messages.virtualFolders[FolderSubtype.localMail]?.messageCount ?? 0) > 0;
