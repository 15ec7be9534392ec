import { SECTION } from '../../constants/sections';
import type { ErrorMsg } from '../../types/errors';
import type { Answer, BackendCall, BackendCallResult, WorkerFunctions } from '../../types/messages';
import { isErrorMsg } from '../failure';
import { report } from '../report';
import { takeAnswer } from '../channel/questions';
import { callMainApi, sendMessageToMain } from '../channel/workerMessages';

type AnyHandler = (params: unknown) => Answer<unknown> | Promise<Answer<unknown>>;

/** While one of these functions runs, the program asks the user before it quits. */
const BUSY_FUNCTIONS: ReadonlySet<string> = new Set<string & keyof WorkerFunctions>([
  'sendMessage',
  'processFile',
  'reverseProcessFile',
  'writeAttachments',
]);

const DISPATCH = {
  title: 'Вызов функции не обработан',
  service: SECTION.program,
  operation: 'Вызов функции backend',
};

/** Runs the worker function that a call names and answers each call exactly once. */
export function setupApiProcessing(handlers: object): void {
  process.on('message', (call: BackendCall) => {
    if (call.targeted) takeAnswer(call);
    else void answerCall(call, handlers);
  });
}

async function answerCall(call: BackendCall, handlers: object): Promise<void> {
  const answer: BackendCallResult = { functionName: call.functionName, callId: call.callId, result: {} };
  const handler = Object.hasOwn(handlers, call.functionName)
    ? (handlers as Record<string, AnyHandler>)[call.functionName]
    : undefined;
  if (!handler) {
    console.error('Unknown API function:', call.functionName);
    answer.errorMsgs = [report(`Не найден обработчик для функции ${call.functionName}`, DISPATCH)];
  } else {
    const isBusy = BUSY_FUNCTIONS.has(call.functionName);
    if (isBusy) callMainApi('addBusyProcess');
    try {
      Object.assign(answer, await handler(call.params));
    } catch (error) {
      answer.errorMsgs = toErrorList(error);
    } finally {
      if (isBusy) callMainApi('removeBusyProcess');
    }
  }
  try {
    sendMessageToMain(answer);
  } catch (error) {
    // The result cannot be sent to another process, for example because it has a BigInt. The caller still needs an answer.
    sendMessageToMain({ ...answer, result: {}, errorMsgs: toErrorList(error) });
  }
}

/** Converts an error of a worker function to the list of records that the caller gets. */
export function toErrorList(error: unknown): ErrorMsg[] {
  if (Array.isArray(error) && error.length > 0 && error.every(isErrorMsg)) return error;
  if (isErrorMsg(error)) return [error];
  return [report(error, DISPATCH)];
}
