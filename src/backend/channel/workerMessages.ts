import type {
  BackendCall,
  BackendCallResult,
  CommonPushes,
  MainRequests,
  PageChannels,
  ParamsOf,
  WorkerMessage,
} from '../../types/messages';
import type { Autosynchronizer } from '../Autosynchronizer';
import { forceExit } from '../forceExit';

/** The worker's side of the channel to the main process. */
function post(message: WorkerMessage): void {
  if (!process.send || !process.connected) {
    console.error(`No channel to the main process: ${message.type} is not sent`);
    return;
  }
  process.send(message, undefined, undefined, (error) => {
    if (error) console.error(error);
  });
}

export const sendMessageToMain = (result: BackendCallResult): void => post({ type: 'result', result });

export function sendMessageToRenderer<K extends keyof CommonPushes>(
  functionName: K,
  data: CommonPushes[K],
): void {
  post({ type: 'commonPush', functionName, data });
}

export function sendMessageToRendererChannel<K extends keyof PageChannels>(
  channelName: K,
  data: PageChannels[K],
): void {
  post({ type: 'channelPush', channelName, data });
}

export function callMainApi<K extends keyof MainRequests>(
  functionName: K,
  ...data: ParamsOf<MainRequests, K>
): void {
  post({ type: 'mainRequest', functionName, data: data[0] });
}

/** The mailer worker hears only the wish to fetch mail now, and never answers. */
export function setupApiProcessingForMailer(mailer: Pick<Autosynchronizer, 'forceNextSync'>): void {
  process.on('message', (call: BackendCall) => {
    if (!call.targeted && call.functionName === 'syncMail') mailer.forceNextSync();
  });
}

/** As long as the main process waits for a worker that it stops. When it has died, nobody else would end this one. */
const FINISH_PATIENCE_MS = 3000;

/**
 * Ends this worker when the main process closes the channel or is gone; runs under way may finish first. Ctrl+C and the
 * system's shutdown reach every process: the main one still has letters for this one to store.
 */
export function endWithMainProcess(finish: () => Promise<unknown>): void {
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => {});
  const end = (): void => {
    setTimeout(forceExit, FINISH_PATIENCE_MS);
    void finish()
      .catch((error: unknown) => console.error(error))
      .finally(forceExit);
  };
  // The main process may have gone while this one was still loading.
  if (process.connected) process.on('disconnect', end);
  else end();
}
