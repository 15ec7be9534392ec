import type { Page } from 'playwright-core';
import type {
  BackendCallResult,
  PageReply,
  PageRequests,
  ParamsOf,
  Result,
  WorkerFunctions,
} from '../../src/types/messages';

/** A worker function by name with what it takes. */
export type Call = {
  [K in keyof WorkerFunctions]: [K, ...ParamsOf<WorkerFunctions, K>];
}[keyof WorkerFunctions];

/** Makes calls at once, as the window does. Gives the answers of each: there should be one. */
export const answersTo = (
  page: Page,
  calls: readonly (readonly [name: string, params?: unknown])[],
): Promise<BackendCallResult[][]> =>
  page.evaluate(async (called) => {
    const { quorvex } = window;
    const answers = called.map((): BackendCallResult[] => []);
    await Promise.all(
      called.map(([functionName, params], i) => {
        const callId = `${Date.now()}-${Math.random()}`;
        return new Promise<void>((resolve) => {
          quorvex.getFromMain(`workerReply::${functionName}${callId}`, (answer) => {
            answers[i]!.push(answer as BackendCallResult);
            resolve();
          });
          quorvex.sendToMain('workerCall', { functionName, params, callId });
        });
      }),
    );
    // A second answer would follow the first one closely.
    await new Promise((resolve) => setTimeout(resolve, 50));
    return answers;
  }, calls);

/** Calls one function; fails with what it answers as a failure. */
export async function callWorker<K extends keyof WorkerFunctions>(
  page: Page,
  name: K,
  ...[params]: ParamsOf<WorkerFunctions, K>
): Promise<Result<WorkerFunctions, K>> {
  const [[answer] = []] = await answersTo(page, [[name, params]]);
  if (answer?.errorMsgs?.length) throw new Error(JSON.stringify(answer.errorMsgs));
  return answer?.result as Result<WorkerFunctions, K>;
}

/** Asks the main process, as the window does. */
export async function askMain<K extends keyof PageRequests>(
  page: Page,
  name: K,
  ...[params]: ParamsOf<PageRequests, K>
): Promise<Result<PageRequests, K>> {
  const reply = await page.evaluate(
    ([request, data]) =>
      new Promise<PageReply>((resolve) => {
        const id = String(Math.random());
        window.quorvex.getFromMain(`${request}::${id}`, (answer) => resolve(answer as PageReply));
        window.quorvex.sendToMain(request, { id, params: data });
      }),
    [name, params] as [string, unknown],
  );
  if ('errorMsgs' in reply) throw new Error(JSON.stringify(reply.errorMsgs));
  return reply.result as Result<PageRequests, K>;
}

/** Writes down what the page hears under these names from now on; the result gives it in the order in which it came. */
export async function listen(page: Page, ...names: string[]): Promise<() => Promise<[string, unknown][]>> {
  const heard = await page.evaluateHandle((channels) => {
    const messages: [string, unknown][] = [];
    for (const name of channels) window.quorvex.getFromMain(name, (data) => messages.push([name, data]));
    return messages;
  }, names);
  return () => heard.jsonValue();
}
