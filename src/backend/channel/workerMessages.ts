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

/** Sends a message from this worker to the main process. */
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

/** The mailer worker only handles calls of `syncMail`, and never answers. */
export function setupApiProcessingForMailer(mailer: Pick<Autosynchronizer, 'forceNextSync'>): void {
  process.on('message', (call: BackendCall) => {
    if (!call.targeted && call.functionName === 'syncMail') mailer.forceNextSync();
  });
}

/**
 * The main process kills a worker after the same time (`STOP_TIMEOUT_MS`). If the main process has crashed, only this timeout
 * ends a worker that hangs.
 */
const FINISH_TIMEOUT_MS = 3000;

/**
 * Ends this worker after `finish` when the main process closes the channel or crashes. Signals such as Ctrl+C reach all processes
 * and are ignored here: the main process may still need this worker to store letters.
 */
export function endWithMainProcess(finish: () => Promise<unknown>): void {
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => {});
  const end = (): void => {
    setTimeout(forceExit, FINISH_TIMEOUT_MS);
    void finish()
      .catch((error: unknown) => console.error(error))
      .finally(forceExit);
  };
  // The main process may have ended while this worker was starting.
  if (process.connected) process.on('disconnect', end);
  else end();
}
