import type { Page } from 'playwright-core';
import type {
  BackendCallResult,
  PageReply,
  PageRequests,
  ParamsOf,
  Result,
  WorkerFunctions,
} from '../../src/types/messages';

/** Name and parameters of a worker function. */
export type Call = {
  [K in keyof WorkerFunctions]: [K, ...ParamsOf<WorkerFunctions, K>];
}[keyof WorkerFunctions];

/** Sends all calls at once, as the window does. Returns the answers to each call; more than one is a fault. */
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
    // Wait for a possible second answer, which would be a fault.
    await new Promise((resolve) => setTimeout(resolve, 50));
    return answers;
  }, calls);

/** Calls a worker function. Throws if the answer contains errors. */
export async function callWorker<K extends keyof WorkerFunctions>(
  page: Page,
  name: K,
  ...[params]: ParamsOf<WorkerFunctions, K>
): Promise<Result<WorkerFunctions, K>> {
  const [[answer] = []] = await answersTo(page, [[name, params]]);
  if (answer?.errorMsgs?.length) throw new Error(JSON.stringify(answer.errorMsgs));
  return answer?.result as Result<WorkerFunctions, K>;
}

/** Sends a request to the main process, as the window does. Throws if the answer contains errors. */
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

/** Records the messages with these names that the page receives. The returned function lists them in order of arrival. */
export async function listen(page: Page, ...names: string[]): Promise<() => Promise<[string, unknown][]>> {
  const heard = await page.evaluateHandle((channels) => {
    const messages: [string, unknown][] = [];
    for (const name of channels) window.quorvex.getFromMain(name, (data) => messages.push([name, data]));
    return messages;
  }, names);
  return () => heard.jsonValue();
}
