/** Records the messages of the worker to other processes, instead of sending them. */
import type { WorkerMessage } from '../../types/messages';
import type { APIParams } from '../../types/webApi';

/**
 * Kept in order of sending, so a test can note `sent.length` and later look only at what followed.
 */
export const sent: WorkerMessage[] = [];

/**
 * Does nothing until `onQuestion` replaces it; only the latest function is kept.
 */
let answer = (_: APIParams): void => {};
export const onQuestion = (user: typeof answer): void => void (answer = user);

const questionIn = (message: WorkerMessage): APIParams | undefined =>
  message.type === 'channelPush' && message.channelName === 'APIParams'
    ? (message.data as APIParams)
    : undefined;

export const questions = (): APIParams[] => sent.flatMap((message) => questionIn(message) ?? []);

/**
 * Records the message before answering it, so the answering function already finds its question in
 * `sent`. It runs synchronously, before the worker's own call returns.
 */
function post(message: WorkerMessage): void {
  sent.push(message);
  const question = questionIn(message);
  if (question) answer(question);
}

/** Replaces the functions of `workerMessages`. */
export const channel = {
  callMainApi: (functionName: string, data: unknown) => post({ type: 'mainRequest', functionName, data }),
  sendMessageToRenderer: (functionName: string, data: unknown) =>
    post({ type: 'commonPush', functionName, data }),
  sendMessageToRendererChannel: (channelName: string, data: unknown) =>
    post({ type: 'channelPush', channelName, data }),
};
