import { readableNames } from '../../shared/text/readableNames';
import { callMainApi, sendMessageToRenderer } from '../channel/workerMessages';
import { failure } from '../failure';
import { logger } from '../journal';
import { setShowWait, type Command } from './runningCommands';
import { COMMAND_TASK } from './reportToUser';

const SILENCE_MS = 2000;

/**
 * Returns the answer of the service at `url`. If it takes long, a notice names the service until it answers. `ask` may report
 * progress, which delays the notice.
 */
export async function waitForService<T>(
  command: Command,
  url: string,
  ask: (onProgress: () => void) => Promise<T>,
  /** True if `ask` sends a result. The window is not shown then, because the user may be busy elsewhere. */
  { isResult = false } = {},
): Promise<T> {
  const { key, over } = command;
  const service = `Сервис ${readableNames(new URL(url).host)}`;
  const state = { isShown: false, isAccepted: false };
  const show = () => {
    clearTimeout(silence);
    if (over.aborted) return;
    state.isShown = true;
    if (!isResult) callMainApi('utilShowWindow');
    const notice = failure({ ...COMMAND_TASK, ...(isResult ? sending(service) : waiting(service)) });
    logger.info(notice);
    sendMessageToRenderer('passingNotice', { key, notice });
  };
  const silence = setTimeout(show, SILENCE_MS);
  setShowWait(command, show);
  try {
    const answer = await ask(() => {
      if (!state.isShown) silence.refresh();
    });
    state.isAccepted = isResult;
    return answer;
  } finally {
    clearTimeout(silence);
    setShowWait(command, undefined);
    const accepted = { ...failure({ ...COMMAND_TASK, title: `${service} принял ответ` }), isDone: true };
    if (state.isShown) {
      sendMessageToRenderer('passingNotice', { key, notice: state.isAccepted ? accepted : undefined });
    }
  }
}

const waiting = (service: string) => ({
  title: 'Программа ждёт веб-сервис',
  text: `${service} ещё не ответил. Программа продолжит, как только получит ответ`,
});

const sending = (service: string) => ({
  title: 'Ответ передаётся веб-сервису',
  text: `${service} ещё не подтвердил получение`,
});
