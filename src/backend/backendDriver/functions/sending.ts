import type { SendError, SendingFunctions, WorkerHandlers } from '../../../types/messages';
import { logger } from '../../journal';
import { buildAndSaveMessage } from '../../mail/sending/buildAndSaveMessage';
import { buildAndSendMessage } from '../../mail/sending/buildAndSendMessage';
import { finishSending } from '../../mail/sending/keepCopy';
import { report, reportAll } from '../../report';

const service = 'Почта';
const SENDING = { service, operation: 'Отправление письма' };
const DRAFT = { service, operation: 'Сохранение черновика' };

const underWay = new Set<Promise<unknown>>();

/** For the end of the process: letters that servers are just taking. */
export const lettersSent = async (): Promise<void> => void (await Promise.allSettled(underWay));

export const sendingFunctions: WorkerHandlers<SendingFunctions> = {
  sendMessage: async (params) => {
    const sending = buildAndSendMessage(params);
    underWay.add(sending);
    try {
      const { result: data, logsInfo } = await sending;
      for (const line of logsInfo) logger.info({ ...SENDING, ...line });
      return { result: { data } };
    } catch (errors) {
      return {
        result: {
          data: { status: false, suberrors: [] },
          errorMsgs: reportAll(errors as readonly SendError[], SENDING),
        },
      };
    } finally {
      underWay.delete(sending);
    }
  },

  finishSending: (message) => ({ result: finishSending(message) }),

  saveMessageDraft: async (params) => {
    try {
      const data = await buildAndSaveMessage(params);
      return { result: { data, errorMsgs: reportAll(data.suberrors, DRAFT) } };
    } catch (error) {
      const record = report(error, DRAFT);
      return { result: { data: { status: false, suberrors: [record] }, errorMsgs: [record] } };
    }
  },
};
