import type { Pointer } from '../../../types/errors';
import type { LetterFunctions, WorkerHandlers } from '../../../types/messages';
import { deleteMessageFromBasket } from '../../mail/letters/deleteMessage';
import { movingMessagesToFolders } from '../../mail/letters/moveMessages';
import { saveFlags } from '../../mail/letters/saveFlags';
import { notYet } from '../../mail/notYet';
import { reportAll, resultOf } from '../../report';

const service = 'Почта';

const MOVING: Pointer = { service, operation: 'Перемещение письма' };
const DELETING: Pointer = { service, operation: 'Удаление писем из корзины' };

/** What the user does to stored letters. */
export const letterFunctions: WorkerHandlers<LetterFunctions> = {
  // Not for the journal: the flags stand in the store, and the next synchronisation settles the rest.
  processFlagChanges: async (changes) => {
    const { status, errorMsgs } = await saveFlags(changes);
    const operation = 'Обновление флагов сообщения';
    return {
      result: { data: status, errorMsgs: errorMsgs.map((record) => ({ ...record, service, operation })) },
    };
  },

  movingMessagesToFolders: async (request) => {
    const { data, errorMsgs = [] } = await resultOf(MOVING, () => movingMessagesToFolders(request));
    return { result: { data, errorMsgs } };
  },

  moveMessagesBetweenAccounts: () => notYet('moveMessagesBetweenAccounts'),

  deleteMessage: async (request) => {
    const { data, errorMsgs } = await resultOf(DELETING, () => deleteMessageFromBasket(request));
    if (!data) return { result: { errorMsgs } };
    const failures = reportAll(data.suberrors, DELETING);
    return { result: { data: { ...data, suberrors: [] }, errorMsgs: failures } };
  },

  appendMessagesToServer: () => notYet('appendMessagesToServer'),
  removeMessagesFromServer: () => notYet('removeMessagesFromServer'),
  appendThreadsToServer: () => notYet('appendThreadsToServer'),
  removeThreadsFromServer: () => notYet('removeThreadsFromServer'),
  verifyDecryptSmimeMessage: () => notYet('verifyDecryptSmimeMessage'),
  saveMessageToFile: () => notYet('saveMessageToFile'),
};
