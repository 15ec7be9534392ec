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

/** What the main process lends to the router. */
export interface RouterHost {
  /** Sends to the main window's page; dropped when there is none. */
  sendToPage(name: string, data: unknown): void;
  /** The requests of a worker; `worker` tells whose busy marks and web-API operations they are. */
  runMainRequest<K extends keyof MainRequests>(
    name: K,
    data: Params<MainRequests, K>,
    worker: ChildProcess,
  ): void;
  isMainRequest(name: string): name is keyof MainRequests;
  /** The worker has ended: its busy marks and waiting web-API operations are to go. `calls` names what it has left undone. */
  onWorkerLost(worker: ChildProcess, calls: readonly string[]): void;
}

interface OpenCall {
  readonly call: BackendCall;
  /** The worker that owes the answer; none while the call waits for a new one. */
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
  /** By function and id: the page draws ids that are free for one function only. */
  private readonly open = new Map<string, OpenCall>();
  private isQuitting = false;

  constructor(private readonly host: RouterHost) {}

  /** Attaches a started worker; the one that answers calls is the backend worker. */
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

  /** A call of the page, an answer of the user to a waiting worker included: every worker gets it unchanged. */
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

  /** The main process's own call of the backend worker; resolves with its answer, or at once when not awaited. */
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

  /** From now on no call waits for the next start of a worker, which may be a minute away: its caller hears of that at once. */
  beginQuitting(): void {
    this.isQuitting = true;
    for (const { call, worker } of [...this.open.values()]) if (!worker) this.breakOff(call);
  }

  /** The program stays after all. */
  stay(): void {
    this.isQuitting = false;
  }

  /** A push of the main process itself, heard by the page like those of the workers. */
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

/** A worker that has just ended takes no message; its exit answers the open calls. */
function send(worker: ChildProcess, call: BackendCall): void {
  if (worker.connected) worker.send(call, () => {});
}
