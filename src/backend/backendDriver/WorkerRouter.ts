import type { ChildProcess } from 'node:child_process';
import { SECTION } from '../../constants/sections';
import { COMMON_PUSH, workerReplyName } from '../../types/messages';
import type {
  BackendCall,
  BackendCallResult,
  CommonPushes,
  MainRequests,
  Params,
  Result,
  WorkerFunctions,
  WorkerMessage,
} from '../../types/messages';
import { failure } from '../failure';
import { generateCallId } from '../../shared/generateCallId';

/** Functions of the main process that the router needs. */
export interface RouterHost {
  /** Sends a message to the page of the main window. Does nothing if there is no window. */
  sendToPage(name: string, data: unknown): void;
  /**
   * Runs a request of a worker in the main process. Some requests create busy marks or pending web commands, which belong to
   * `worker` and are deleted when it ends.
   */
  runMainRequest<K extends keyof MainRequests>(
    name: K,
    data: Params<MainRequests, K>,
    worker: ChildProcess,
  ): void;
  isMainRequest(name: string): name is keyof MainRequests;
  /**
   * Called when a worker has ended, to delete its busy marks, which make the program ask before it quits, and its pending web
   * commands. `calls` has the names of the functions that the worker was still running.
   */
  onWorkerLost(worker: ChildProcess, calls: readonly string[]): void;
}

interface OpenCall {
  readonly call: BackendCall;
  /** The worker that runs the call; undefined while the call waits for a worker to start. */
  worker?: ChildProcess;
  readonly answer: (result: BackendCallResult) => void;
}

/**
 * Carries calls from the page and the main process to the workers, and their answers, pushes and requests back.
 * Each call gets exactly one answer, also when the worker that ran it dies.
 */
export class WorkerRouter {
  private backend?: ChildProcess;
  private readonly others = new Set<ChildProcess>();
  /** Keys combine function name and id, because the ids of the page are only unique for each function. */
  private readonly open = new Map<string, OpenCall>();
  private isQuitting = false;

  constructor(private readonly host: RouterHost) {}

  /** Connects a started worker. Only the backend worker answers calls. */
  setupBackendApiRetranslator(child: ChildProcess, role: 'backend' | 'mailer'): void {
    child.on('message', (message: WorkerMessage) => this.receive(message, child));
    child.on('close', () => this.forget(child));
    if (role === 'mailer') {
      this.others.add(child);
      return;
    }
    this.backend = child;
    for (const waiting of this.open.values()) {
      if (!waiting.worker) this.sendOpen(waiting, child);
    }
  }

  /**
   * Passes a call of the page on to the workers. A `targeted` call is the user's answer to a question of a worker, and gets no
   * reply.
   */
  callFromPage(call: BackendCall): void {
    for (const worker of this.others) send(worker, call);
    if (call.targeted) {
      if (this.backend) send(this.backend, call);
      return;
    }
    this.register(call, (result) =>
      this.host.sendToPage(workerReplyName(result.functionName, result.callId), result),
    );
  }

  /** Calls the backend worker from the main process. Resolves with the answer, or at once with `dontAwaitCompletion`. */
  callBackendApiFromMain<K extends keyof WorkerFunctions>(
    functionName: K,
    params: Params<WorkerFunctions, K>,
    dontAwaitCompletion = false,
  ): Promise<(BackendCallResult & { result?: Result<WorkerFunctions, K> }) | undefined> {
    const callId = generateCallId((id) => this.open.has(workerReplyName(functionName, id)));
    return new Promise((resolve) => {
      this.register({ functionName, params, callId, returnToMain: true }, (result) =>
        resolve(result as BackendCallResult & { result?: Result<WorkerFunctions, K> }),
      );
      if (dontAwaitCompletion) resolve(undefined);
    });
  }

  /** From now on, calls fail at once if no worker is running, instead of waiting up to a minute for its restart. */
  beginQuitting(): void {
    this.isQuitting = true;
    for (const { call, worker } of [...this.open.values()]) if (!worker) this.breakOff(call);
  }

  /** Undoes `beginQuitting`, because the program does not quit after all. */
  stay(): void {
    this.isQuitting = false;
  }

  /** Sends a message of the main process to the page, in the same way as those of the workers. */
  readonly pushToPage = <K extends keyof CommonPushes>(functionName: K, data: CommonPushes[K]): void =>
    this.host.sendToPage(COMMON_PUSH, { type: 'commonPush', functionName, data } satisfies WorkerMessage);

  processMainApiCall(message: Extract<WorkerMessage, { type: 'mainRequest' }>, worker: ChildProcess): void {
    if (!this.host.isMainRequest(message.functionName)) {
      console.error('Unknown main API function:', message.functionName);
      return;
    }
    this.host.runMainRequest(message.functionName, message.data as never, worker);
  }

  private register(call: BackendCall, answer: OpenCall['answer']): void {
    const entry: OpenCall = { call, answer };
    this.open.set(workerReplyName(call.functionName, call.callId), entry);
    if (this.backend) this.sendOpen(entry, this.backend);
    else if (this.isQuitting) this.breakOff(call);
  }

  private sendOpen(entry: OpenCall, worker: ChildProcess): void {
    entry.worker = worker;
    send(worker, entry.call);
  }

  private receive(message: WorkerMessage, worker: ChildProcess): void {
    switch (message.type) {
      case 'result':
        this.settle(message.result);
        break;
      case 'commonPush':
        this.host.sendToPage(COMMON_PUSH, message);
        break;
      case 'channelPush':
        this.host.sendToPage(message.channelName, message.data);
        break;
      case 'mainRequest':
        this.processMainApiCall(message, worker);
        break;
      default:
        console.error('Unknown main API message type:', (message as { type?: unknown }).type);
    }
  }

  private settle(result: BackendCallResult): void {
    const name = workerReplyName(result.functionName, result.callId);
    const entry = this.open.get(name);
    if (!entry) return;
    this.open.delete(name);
    entry.answer(result);
  }

  private forget(worker: ChildProcess): void {
    this.others.delete(worker);
    if (this.backend === worker) this.backend = undefined;
    const lost = [...this.open.values()].filter(({ worker: owner }) => owner === worker);
    this.host.onWorkerLost(
      worker,
      lost.map(({ call }) => call.functionName),
    );
    for (const { call } of lost) this.breakOff(call, 'завершился', 'worker process exited');
  }

  private breakOff(
    { functionName, callId }: BackendCall,
    cause = 'не запускается',
    reason = 'no worker process',
  ): void {
    const about = { service: SECTION.program, operation: 'Вызов функции backend' };
    const title = `Операция прервана: фоновый процесс ${cause}`;
    const errorMsgs = [failure({ title, text: `${functionName}: ${reason}`, ...about })];
    this.settle({ functionName, callId, result: {}, errorMsgs });
  }
}

/** Does nothing if the worker has just ended: `forget` then answers its calls. */
function send(worker: ChildProcess, call: BackendCall): void {
  if (worker.connected) worker.send(call, () => {});
}
