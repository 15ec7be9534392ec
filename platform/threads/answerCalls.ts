import { parentPort } from 'node:worker_threads';
import { cancellationError, type ThreadAnswer, type ThreadOrder, type ThreadReply } from './ThreadPool';

/** Runs in a thread of a `ThreadPool`, and replies to each call with the result of `answer`, which must not reject. */
export function answerCalls(answer: (message: unknown, stop: AbortSignal) => Promise<ThreadAnswer>): void {
  const running = new Map<number, AbortController>();
  const reply = (message: ThreadReply): void => parentPort?.postMessage(message);
  parentPort?.on('message', (order: ThreadOrder) => {
    const { id } = order;
    if ('isCancelled' in order) {
      running.get(id)?.abort(cancellationError());
      return;
    }
    const stop = new AbortController();
    running.set(id, stop);
    void answer(order.message, stop.signal).then((result) => {
      running.delete(id);
      reply({ id, ...result });
    });
    // This callback cannot run while the call computes. A call without an answer by then waits for the network or the disk.
    setImmediate(() => running.has(id) && reply({ id, isWaiting: true }));
  });
}
