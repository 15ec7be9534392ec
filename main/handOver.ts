import { extname, resolve } from 'node:path';
import type { Start } from '../platform/shell';
import type { ApiCalls } from '../src/types/messages/frame';
import type { Application } from './Application';
import { openFileInQuorvex } from './openFileInQuorvex';

export const URL_SCHEME = 'quorvex';

const isCommandUrl = (word: string): boolean => word.toLowerCase().includes(`${URL_SCHEME}://`);

/** The files of a command line: what stands behind leading switches, when the first of it has an extension. */
export function filesOf({ args, folder }: Start): string[] {
  const words = args
    .slice(args.findIndex((word) => !word.startsWith('-')))
    .filter((word) => !word.startsWith('-'));
  const [first] = words;
  if (!first || isCommandUrl(first) || extname(first).length < 2) return [];
  return words.map((word) => resolve(folder, word));
}

/**
 * Runs a command URL of the local web API, then opens files. A start beside the running program also brings
 * its window up, once the command has ended: until then the command itself shows and hides it.
 */
export async function handOver(app: Application, start: Start, isSecondStart: boolean): Promise<void> {
  const url = start.args.find(isCommandUrl);
  if (url) {
    const state = isSecondStart ? await app.mainWindow?.state() : undefined;
    const windowState = state && { isWindowMinimized: state.isMinimized, isWindowVisible: state.isVisible };
    await callLocalApi(app, url, app.areAllLocalAPICallsAllowed, windowState);
  }
  if (isSecondStart) await app.mainWindow?.show();
  await openFileInQuorvex(app, filesOf(start));
}

/** Resolves when the whole command has ended; its failures go to the service and the page, not to the caller. */
export async function callLocalApi(
  app: Application,
  url: string,
  areAllLocalAPICallsAllowed: boolean,
  windowState: Pick<ApiCalls, 'isWindowMinimized' | 'isWindowVisible'> = {},
): Promise<void> {
  const call = { argv: [url], areAllLocalAPICallsAllowed, ...windowState };
  const answer = await app.router.callBackendApiFromMain('handleAPICalls', call);
  for (const error of answer?.errorMsgs ?? []) console.error(error.title, error.text);
}
