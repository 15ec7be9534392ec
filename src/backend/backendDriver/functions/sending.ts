import type { SendingFunctions, WorkerHandlers } from '../../../types/messages';
import { notYet } from '../../mail/notYet';

export const sendingFunctions: WorkerHandlers<SendingFunctions> = {
  sendMessage: () => notYet('sendMessage'),
  saveMessageDraft: () => notYet('saveMessageDraft'),
};
