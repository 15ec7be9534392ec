import { fork, type ChildProcess } from 'node:child_process';
import { waitAtMost } from '../concurrency';

const LONGEST_PAUSE_MS = 60_000;
/** A worker that has run this long counts as healthy again: the next restart comes at once. */
const HEALTHY_AFTER_MS = 60_000;
const STOP_TIMEOUT_MS = 3000;
/**
 * How long `stop` waits for a killed process. A process that is blocked by an unreachable network drive may not end, but the
 * program must quit all the same.
 */
const KILL_TIMEOUT_MS = 500;
/** Threads for file access. Node.js has only 4 by default, and a single unreachable network drive would block them all. */
const FILE_THREADS = '64';

export interface DriverHost {
  /** Called with each new child, also after a restart. */
  readonly attach: (child: ChildProcess) => void;
  /** The worker is started when this promise is fulfilled; without it, at once. */
  readonly startsAfter?: Promise<unknown>;
  /** Called when the worker has failed three times in a row. Restarts continue, at longer intervals. */
  readonly onTrouble?: (worker: string) => void;
}

/** Keeps one worker process running: starts it, starts it again when it ends by itself, and stops it. */
export class BackendDriver {
  proc?: ChildProcess;
  finalizingProcess = false;
  private failedStarts = 0;
  private restart?: ReturnType<typeof setTimeout>;

  constructor(
    readonly path: string,
    private readonly host: DriverHost,
    readonly name?: string,
  ) {
    if (!host.startsAfter) this.start(path);
    else void host.startsAfter.then(() => this.finalizingProcess || this.start(path));
  }

  protected get label(): string {
    return this.name ?? 'Backend';
  }

  start(path: string): ChildProcess {
    const child = fork(path, { stdio: 'inherit', env: { UV_THREADPOOL_SIZE: FILE_THREADS, ...process.env } });
    const startedAt = Date.now();
    this.proc = child;
    child.on('error', (error) => console.error(error));
    // "close" is also emitted if the process could not be started, "exit" is not.
    child.on('close', (code, signal) => {
      console.log(`process ${child.pid} exited with code ${code} by signal ${signal}`);
      if (this.finalizingProcess) return;
      const wasHealthy = Date.now() - startedAt > HEALTHY_AFTER_MS;
      this.restartAfter(wasHealthy ? 0 : this.failedStarts);
    });
    this.host.attach(child);
    console.log(`${this.label} process started with PID: ${child.pid}`);
    return child;
  }

  /** The first restart comes at once, the next after 1, 2, 4 ... 60 seconds. */
  private restartAfter(earlierFailures: number): void {
    const pause = earlierFailures === 0 ? 0 : Math.min(1000 * 2 ** (earlierFailures - 1), LONGEST_PAUSE_MS);
    this.failedStarts = earlierFailures + 1;
    console.log(`restarting ${this.label} ...`);
    if (this.failedStarts === 3) this.host.onTrouble?.(this.label);
    if (pause === 0) this.start(this.path);
    else this.restart = setTimeout(() => this.start(this.path), pause);
  }

  /** Asks the worker to finish by closing its channel, and kills it if that takes too long. */
  async stop(): Promise<void> {
    this.finalizingProcess = true;
    clearTimeout(this.restart);
    const child = this.proc;
    if (!child || child.exitCode !== null || child.signalCode !== null) return;
    const ended = new Promise<true>((resolve) => child.once('exit', () => resolve(true)));
    if (child.connected) child.disconnect();
    const hasEnded = await waitAtMost(STOP_TIMEOUT_MS, ended);
    if (hasEnded) return;
    child.kill('SIGKILL');
    await waitAtMost(KILL_TIMEOUT_MS, ended);
  }

  /** The current child; fetch it at each call, since a restart makes a new one. */
  getProcess(): ChildProcess | undefined {
    return this.proc;
  }
}

/** Runs the mailer worker. */
export class SecondaryDriver extends BackendDriver {
  protected override get label(): string {
    return this.name ?? 'Auxilary';
  }
}
