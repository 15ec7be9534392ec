import type { LetterFunctions, WorkerHandlers } from '../../../types/messages';
import { notYet } from '../../mail/notYet';

/** What the user does to stored letters. */
export const letterFunctions: WorkerHandlers<LetterFunctions> = {
  processFlagChanges: () => notYet('processFlagChanges'),
  movingMessagesToFolders: () => notYet('movingMessagesToFolders'),
  moveMessagesBetweenAccounts: () => notYet('moveMessagesBetweenAccounts'),
  deleteMessage: () => notYet('deleteMessage'),
  appendMessagesToServer: () => notYet('appendMessagesToServer'),
  removeMessagesFromServer: () => notYet('removeMessagesFromServer'),
  appendThreadsToServer: () => notYet('appendThreadsToServer'),
  removeThreadsFromServer: () => notYet('removeThreadsFromServer'),
  verifyDecryptSmimeMessage: () => notYet('verifyDecryptSmimeMessage'),
  saveMessageToFile: () => notYet('saveMessageToFile'),
};
