import { SECTION } from '../../../constants/sections';
import type { SendMessageParams } from '../../../types/mailRequests';
import type { SendError, SendingFunctions, WorkerHandlers } from '../../../types/messages';
import { callMainApi, sendMessageToRenderer } from '../../channel/workerMessages';
import { logger } from '../../journal';
import { buildAndSaveMessage } from '../../mail/sending/buildAndSaveMessage';
import { buildAndSendMessage } from '../../mail/sending/buildAndSendMessage';
import { waitForStoredCopies, completeInterruptedSend } from '../../mail/sending/saveSentCopy';
import { pendingSentCopy } from '../../mail/sending/retrySentCopy';
import { findQuotedLetters } from '../../mail/sending/quotedLetters';
import { reportInterruptedSends, reportUnsentDrafts } from '../../mail/sending/reportInterruptedSends';
import { report, reportAll } from '../../report';
import { waitAtMost } from '../../concurrency';
import { dataBase } from '../../singletons';
import { noteLetter } from '../../webApi/runningCommands';

const service = SECTION.mail;
const SENDING = { service, operation: 'Отправление письма' };
const DRAFT = { service, operation: 'Сохранение черновика' };

/** How long the program waits for mail servers when it ends. */
const SERVER_TIMEOUT_MS = 2000;

const underWay = new Set<Promise<unknown>>();

/** Draft ids of letters that are being sent. */
const onTheirWay = new Set<number>();

/**
 * Ids of drafts that the page has stored in order to send them, but has not passed to `sendMessage` yet. If the page crashes
 * before it does, the user must be told.
 */
const awaited = new Set<number>();

/**
 * How often the page has crashed. If this has changed while a function was running, the page that waits for its result no longer
 * exists.
 */
let losses = 0;

/** Called when the page has crashed. Tells the new page which letters were not sent. */
export function reportUnsentLetters(): void {
  losses++;
  tryTo(() => reportUnsentDrafts(sendMessageToRenderer, [...awaited]));
  awaited.clear();
}

/** Waits for the letters that are being stored or sent at the time of the call. Called before the process ends. */
export const waitForLetters = async (): Promise<void> => void (await Promise.allSettled(underWay));

async function noted<Result>(work: Promise<Result>): Promise<Result> {
  underWay.add(work);
  try {
    return await work;
  } finally {
    underWay.delete(work);
  }
}

/**
 * For side steps of sending, such as marking the draft. Logs errors instead of throwing them, so that the letter is sent all the
 * same.
 */
function tryTo(work: () => void): void {
  try {
    work();
  } catch (error) {
    console.error(error);
  }
}

/**
 * Sends a letter. Its draft is marked until the letter is sent and its copy is stored, so that the user is warned if the process
 * is killed before that.
 */
async function send(params: SendMessageParams) {
  const { id } = params.message;
  const begin = () => tryTo(() => dataBase.markAsSubmitted(id));
  awaited.delete(id);
  onTheirWay.add(id);
  tryTo(() => dataBase.beginSending(id));
  try {
    return await buildAndSendMessage(params, undefined, false, begin);
  } finally {
    const end = () => {
      onTheirWay.delete(id);
      tryTo(() => dataBase.endSending(id));
    };
    const kept = pendingSentCopy(id);
    if (kept) void kept.then(end);
    else end();
  }
}

const hasGoneOut = (errors: readonly SendError[]): boolean => errors.some(({ sent }) => sent);

export const sendingFunctions: WorkerHandlers<SendingFunctions> = {
  sendMessage: async (params) => {
    const before = losses;
    const sending = noted(send(params));
    if (params.key)
      noteLetter(
        params.key,
        sending.then(() => true, hasGoneOut),
      );
    try {
      const { result: data, logsInfo } = await sending;
      for (const line of logsInfo) logger.info({ ...SENDING, ...line });
      return { result: { data } };
    } catch (error) {
      const errorMsgs = reportAll(error as readonly SendError[], SENDING);
      if (!hasGoneOut(errorMsgs)) callMainApi('utilShowClosedWindow');
      if (losses !== before) sendMessageToRenderer('routeErrors', { route: '/mail', errors: errorMsgs });
      return { result: { data: { status: false, suberrors: [] }, errorMsgs } };
    }
  },

  isBeingSent: (draftId) => ({ result: onTheirWay.has(draftId) }),

  settleLetters: async () => {
    await waitAtMost(SERVER_TIMEOUT_MS, waitForLetters());
    await waitForStoredCopies();
    return {};
  },

  completeInterruptedSend: (message) => {
    if (completeInterruptedSend(message)) return { result: true };
    const unsure = reportInterruptedSends(sendMessageToRenderer, false, onTheirWay, message.id);
    // The caller tells the user that the letter is not sent, so delete the mark that would cause another warning.
    dataBase.endSending(message.id);
    return { result: false, ...(unsure.length > 0 && { errorMsgs: reportAll(unsure, SENDING) }) };
  },

  saveMessageDraft: async (params) => {
    const before = losses;
    try {
      const data = await noted(buildAndSaveMessage(params));
      const { msgId } = data;
      if (params.isBeingSent && msgId) {
        if (losses === before) awaited.add(msgId);
        else tryTo(() => reportUnsentDrafts(sendMessageToRenderer, [msgId]));
      }
      return { result: { data, errorMsgs: reportAll(data.suberrors, DRAFT) } };
    } catch (error) {
      const record = report(error, DRAFT);
      return { result: { data: { status: false, suberrors: [record] }, errorMsgs: [record] } };
    }
  },
  findQuotedLetters: async (draftId) => ({ result: await findQuotedLetters(draftId) }),
  noteUnfinishedLetter: (note) => ({ result: dataBase.noteUnfinishedLetter(note) }),

  forgetUnfinishedLetter: (key) => ({ result: dataBase.forgetUnfinishedLetter(key) }),

  getUnfinishedLetters: () => ({ result: dataBase.getUnfinishedLetters() }),
};
