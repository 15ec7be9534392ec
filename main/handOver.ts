import type { Start } from '../platform/shell';
import type { ApiCalls } from '../src/types/messages/frame';
import type { Application } from './Application';
import { filesOf, isCommandUrl } from './commandLine';
import { openFileInQuorvex } from './openFileInQuorvex';

/**
 * Runs a command URL of the local web API, then opens files. A start beside the running program also brings its window
 * up, once the command has ended: until then the command itself shows it when it has to, and the user may close it for good.
 */
export async function handOver(app: Application, start: Start, isSecondStart: boolean): Promise<void> {
  const url = start.args.find(isCommandUrl);
  const { commandWindow } = app;
  const { timesClosed } = commandWindow;
  const bringUp = async () => {
    if (isSecondStart && commandWindow.timesClosed === timesClosed) await commandWindow.show();
  };
  if (url) {
    await commandWindow.run(!isSecondStart, async (before) => {
      await callLocalApi(app, url, app.areAllLocalAPICallsAllowed, before);
      await bringUp();
    });
  } else await bringUp();
  await openFileInQuorvex(app, filesOf(start));
}

/** Resolves when the whole command has ended; its failures go to the service and the page, not to the caller. */
async function callLocalApi(
  app: Application,
  url: string,
  areAllLocalAPICallsAllowed: boolean,
  windowState: Pick<ApiCalls, 'isWindowMinimized' | 'isWindowVisible'> = {},
): Promise<void> {
  const call = { argv: [url], areAllLocalAPICallsAllowed, ...windowState };
  const answer = await app.router.callBackendApiFromMain('handleAPICalls', call);
  for (const error of answer?.errorMsgs ?? []) console.error(error.title, error.text);
}
