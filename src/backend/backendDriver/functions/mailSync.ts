import type { MailSyncFunctions, WorkerHandlers } from '../../../types/messages';
import { notYet } from '../../mail/notYet';

export const mailSyncFunctions: WorkerHandlers<MailSyncFunctions> = {
  syncMail: () => notYet('syncMail'),
  mailInitialSync: () => notYet('mailInitialSync'),
};
