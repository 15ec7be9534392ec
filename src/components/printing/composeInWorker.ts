import type { ReportDocumentProps } from './report/reportContents';
import type { StampDocumentProps } from './StampDocument';

type Order = { readonly stamp: StampDocumentProps } | { readonly report: ReportDocumentProps };

export interface ComposeOrder {
  readonly id: number;
  readonly stamp?: StampDocumentProps;
  readonly report?: ReportDocumentProps;
}

export type ComposeAnswer = { readonly id: number } & (
  { readonly bytes: Uint8Array } | { readonly failure: string }
);

interface Waiting {
  resolve(bytes: Uint8Array): void;
  reject(error: Error): void;
}

let worker: Worker | undefined;
let lastId = 0;
const waiting = new Map<number, Waiting>();

function startWorker(): Worker {
  const started = new Worker(new URL('./composer.tsx', import.meta.url), { type: 'module' });
  started.addEventListener('message', ({ data }: MessageEvent<ComposeAnswer>) => {
    const caller = waiting.get(data.id);
    waiting.delete(data.id);
    if ('bytes' in data) caller?.resolve(data.bytes);
    else caller?.reject(new Error(data.failure));
  });
  // The worker could not start or ran out of memory. The next call starts a new one.
  started.addEventListener('error', ({ message }) => {
    started.terminate();
    worker = undefined;
    for (const { reject } of waiting.values()) reject(new Error(message || 'The composer has ended'));
    waiting.clear();
  });
  return started;
}

/** Returns the bytes of a PDF document. The first call starts the worker, which is then kept. */
export function composeInWorker(order: Order): Promise<Uint8Array> {
  worker ??= startWorker();
  const id = ++lastId;
  worker.postMessage({ id, ...order } satisfies ComposeOrder);
  return new Promise((resolve, reject) => waiting.set(id, { resolve, reject }));
}
