import type { Start } from '../../platform/shell';
import { reportEverywhere } from '../../src/backend/report';
import { SECTION } from '../../src/constants/sections';
import type { ApiCalls } from '../../src/types/messages/frame';
import type { Application } from '../Application';
import { filesOf, isCommandUrl } from './commandLine';
import { openFileInQuorvex } from './openFileInQuorvex';
import { newCommandKey, serviceOrder } from './serviceOrder';

/**
 * Runs a command URL of the local web API, then opens files. A start beside the running program also brings its window
 * up, once the command has ended: until then the command itself shows it when it has to. The user may close it for good then, or
 * leave it for something else, where it does not come under his hands.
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

/** Resolves when the whole command has ended; its failures go to the service and the page, not to the caller. */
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
  const nobody = {};
  if (order) pendingAPIOperations.add(order, nobody);
  const call = { argv: [url], key, areAllLocalAPICallsAllowed, ...windowState };
  const answer = await router.callBackendApiFromMain('handleAPICalls', call);
  // It is still nobody's when the worker has died before it began.
  pendingAPIOperations.forget(nobody);
  for (const error of answer?.errorMsgs ?? []) console.error(error.title, error.text);
}
