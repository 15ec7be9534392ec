import type { Start } from '../../platform/shell';
import { reportEverywhere } from '../../src/backend/report';
import { SECTION } from '../../src/constants/sections';
import type { ApiCalls } from '../../src/types/messages/frame';
import type { Application } from '../Application';
import { filesOf, isCommandUrl } from './commandLine';
import { openFileInQuorvex } from './openFileInQuorvex';
import { newCommandKey, serviceOrder } from './serviceOrder';

/**
 * Runs the command link of a start, then opens its files. If the program was already running, also shows the window, unless the
 * user has closed it during the command. If the command has shown it already, it is not shown again, because that would take the
 * focus from the user.
 */
export async function handleLaunch(app: Application, start: Start, isSecondStart: boolean): Promise<void> {
  const url = start.args.find(isCommandUrl);
  const { commandWindow } = app;
  const { timesClosed, timesBroughtUp } = commandWindow;
  const bringUp = async () => {
    if (!isSecondStart || commandWindow.timesClosed !== timesClosed) return;
    if (commandWindow.timesBroughtUp === timesBroughtUp) await commandWindow.show();
    else commandWindow.keep();
  };
  if (url) {
    await commandWindow.run(!isSecondStart, async (before) => {
      await callLocalApi(app, start, url, before);
      await bringUp();
    });
  } else await bringUp();
  await openFileInQuorvex(app, await filesOf(start));
}

/** Resolves when the command has ended. Its errors are reported to the service and the page, not to the caller. */
async function callLocalApi(
  { router, pendingAPIOperations, areAllLocalAPICallsAllowed }: Application,
  start: Start,
  url: string,
  windowState: Pick<ApiCalls, 'isWindowMinimized' | 'isWindowVisible'> = {},
): Promise<void> {
  const key = newCommandKey();
  const order = serviceOrder(start, key);
  if (order && pendingAPIOperations.isLate(order, start)) {
    const title = 'Этот заказ веб-сервиса уже выполнен или отменён';
    const about = { title, service: SECTION.api, operation: 'Обработка API запроса' };
    reportEverywhere(router.pushToPage, 'Если нужен новый заказ, откройте ссылку ещё раз', about);
    return;
  }
  const noWorker = {};
  if (order) pendingAPIOperations.add(order, noWorker);
  const call = { argv: [url], key, areAllLocalAPICallsAllowed, ...windowState };
  const answer = await router.callBackendApiFromMain('handleAPICalls', call);
  // If the worker crashed before it registered the command itself, the service is now told that the command is cancelled.
  pendingAPIOperations.forget(noWorker);
  for (const error of answer?.errorMsgs ?? []) console.error(error.title, error.text);
}
