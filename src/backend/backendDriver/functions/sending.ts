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

/** For the end of the process: letters that are just being stored, or taken by servers. */
export const lettersDone = async (): Promise<void> => void (await Promise.allSettled(underWay));

async function noted<Result>(work: Promise<Result>): Promise<Result> {
  underWay.add(work);
  try {
    return await work;
  } finally {
    underWay.delete(work);
  }
}

export const sendingFunctions: WorkerHandlers<SendingFunctions> = {
  sendMessage: async (params) => {
    try {
      const { result: data, logsInfo } = await noted(buildAndSendMessage(params));
      for (const line of logsInfo) logger.info({ ...SENDING, ...line });
      return { result: { data } };
    } catch (errors) {
      return {
        result: {
          data: { status: false, suberrors: [] },
          errorMsgs: reportAll(errors as readonly SendError[], SENDING),
        },
      };
    }
  },

  finishSending: (message) => ({ result: finishSending(message) }),

  saveMessageDraft: async (params) => {
    try {
      const data = await noted(buildAndSaveMessage(params));
      return { result: { data, errorMsgs: reportAll(data.suberrors, DRAFT) } };
    } catch (error) {
      const record = report(error, DRAFT);
      return { result: { data: { status: false, suberrors: [record] }, errorMsgs: [record] } };
    }
  },
};
