import { generateCallId } from '../../shared/generateCallId';
import { WORKER_CALL, workerReplyName } from '../../types/messages/envelopes';
import type { BackendCall, BackendCallResult, ParamsOf, Result, WorkerFunctions } from '../../types/messages';

/** Calls a function of the backend worker; rejects with its list of error records when there is any. */
export function invokeBackend<K extends keyof WorkerFunctions>(
  functionName: K,
  ...[params]: ParamsOf<WorkerFunctions, K>
): Promise<Result<WorkerFunctions, K>> {
  const { quorvex } = window;
  const callId = generateCallId((id) => quorvex.listenerCount(workerReplyName(functionName, id)) > 0);
  const answer = workerReplyName(functionName, callId);
  return new Promise((resolve, reject) => {
    quorvex.getFromMain(answer, (data) => {
      quorvex.removeAllListeners(answer);
      const { result, errorMsgs } = data as BackendCallResult;
      if (errorMsgs?.length) reject(errorMsgs);
      else resolve(result as Result<WorkerFunctions, K>);
    });
    quorvex.sendToMain(WORKER_CALL, { functionName, params, callId } satisfies BackendCall);
  });
}

/** Sends the user's answer to a worker function that waits for it under `callId`. There is no reply to this. */
export function replyToBackendListener(callId: string, params: unknown): void {
  const answer: BackendCall = { functionName: 'targetedToListener', params, callId, targeted: true };
  window.quorvex.sendToMain(WORKER_CALL, answer);
}
