import type { MailAccountFunctions, WorkerHandlers } from '../../../types/messages';
import { notYet } from '../../mail/notYet';
import { dataBase } from '../../singletons';

export const mailAccountFunctions: WorkerHandlers<MailAccountFunctions> = {
  getMailConnectionProfiles: async () => ({ result: await dataBase.getMailConnProfQuery() }),
  saveMailConnectionProfile: async (request) => ({ result: await dataBase.saveMailConnProfQuery(request) }),
  deleteMailAccount: () => notYet('deleteMailAccount'),
  connectionMailAccount: () => notYet('connectionMailAccount'),
  createServerSpecialFolders: () => notYet('createServerSpecialFolders'),
  initDeafaultMailFolders: () => notYet('initDeafaultMailFolders'),
  getFolderStatus: () => notYet('getFolderStatus'),
};
