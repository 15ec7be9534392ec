import type { MailRuleFunctions, WorkerHandlers } from '../../../types/messages';
import { notYet } from '../../mail/notYet';

export const mailRuleFunctions: WorkerHandlers<MailRuleFunctions> = {
  getCountMessagesMatchRule: () => notYet('getCountMessagesMatchRule'),
  applyRulesToIncoming: () => notYet('applyRulesToIncoming'),
  saveMailProcessingRules: () => notYet('saveMailProcessingRules'),
  saveMailingSettings: () => notYet('saveMailingSettings'),
};
