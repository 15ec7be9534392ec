import { availableParallelism } from 'node:os';
import { setTimeout as sleep } from 'node:timers/promises';
import { cancellationError } from '../../platform/threads/ThreadPool';

/**
 * Runs `work` for as many items at once as the computer has cores, and passes the results to `handOn` in the order of the items.
 * `work` must not reject. `turn()` resolves when all earlier items are done; while `work` awaits it, another item is processed.
 */
export async function forEachConcurrent<Item, Result>(
  items: readonly Item[],
  work: (item: Item, turn: () => Promise<void>) => Promise<Result>,
  handOn: (result: Result, item: Item) => void,
): Promise<void> {
  const finished = new Map<number, Result>();
  let started = 0;
  let handedOn = 0;
  const waiting = new Map<number, () => void>();
  const workOnNext = async (): Promise<void> => {
    while (started < items.length) {
      const index = started++;
      let substitute: Promise<void> | undefined;
      const turn = async (): Promise<void> => {
        if (handedOn === index) return;
        const isNext = new Promise<void>((resolve) => waiting.set(index, resolve));
        substitute ??= workOnNext();
        await isNext;
      };
      finished.set(index, await work(items[index]!, turn));
      while (finished.has(handedOn)) {
        const result = finished.get(handedOn)!;
        finished.delete(handedOn);
        handOn(result, items[handedOn++]!);
        waiting.get(handedOn)?.();
      }
      if (substitute) return substitute;
    }
  };
  await Promise.all(Array.from({ length: Math.min(availableParallelism(), items.length) }, workOnNext));
}

/** Returns a version of `work` that runs at most `count` times at once. Further calls wait in a queue. */
export function limitConcurrency<Given extends unknown[], Result>(
  count: number,
  work: (...given: Given) => Promise<Result>,
): (...given: Given) => Promise<Result> {
  const waiting: (() => void)[] = [];
  let running = 0;
  return async (...given) => {
    if (running === count) await new Promise<void>((resolve) => waiting.push(resolve));
    else running++;
    try {
      return await work(...given);
    } finally {
      const next = waiting.shift();
      if (next) next();
      else running--;
    }
  };
}

/**
 * Like `limitConcurrency`, but with a separate queue for each key, so that for example a slow folder does not delay other
 * folders.
 */
export function limitConcurrencyByKey<Given extends unknown[], Result>(
  count: number,
  keyOf: (...given: Given) => string,
  work: (...given: Given) => Promise<Result>,
): (...given: Given) => Promise<Result> {
  const known = new Map<string, { readonly run: typeof work; open: number }>();
  return async (...given) => {
    const key = keyOf(...given);
    const own = known.get(key) ?? { run: limitConcurrency(count, work), open: 0 };
    known.set(key, own);
    own.open++;
    try {
      return await own.run(...given);
    } finally {
      if (--own.open === 0) known.delete(key);
    }
  };
}

/** Returns a version of `work` that runs calls with the same key one after another, in the order of the calls. */
export function serializeByKey<Item, Result>(
  keyOf: (item: Item) => string,
  work: (item: Item) => Promise<Result>,
): (item: Item) => Promise<Result> {
  const last = new Map<string, Promise<Result>>();
  return (item) => {
    const key = keyOf(item);
    const begin = () => work(item);
    const done = last.get(key)?.then(begin, begin) ?? begin();
    last.set(key, done);
    const forget = () => last.get(key) === done && last.delete(key);
    done.then(forget, forget);
    return done;
  };
}

/** Waits for `work`, but at most `ms` milliseconds. After that, returns undefined, and `work` continues in the background. */
export async function waitAtMost<Result>(ms: number, work: Promise<Result>): Promise<Result | undefined> {
  const timer = new AbortController();
  const end = sleep(ms, undefined, { signal: timer.signal }).catch(() => undefined);
  try {
    return await Promise.race([work, end]);
  } finally {
    timer.abort();
  }
}

/** Waits for `work`, but rejects as soon as `stop` is aborted. `work` then continues in the background. */
export async function untilAborted<Result>(
  stop: AbortSignal | undefined,
  work: Promise<Result>,
): Promise<Result> {
  if (!stop) return work;
  let leave = (): void => {};
  const isStopped = new Promise<never>((_, reject) => {
    leave = () => reject(cancellationError());
    if (stop.aborted) leave();
    else stop.addEventListener('abort', leave);
  });
  try {
    return await Promise.race([work, isStopped]);
  } finally {
    stop.removeEventListener('abort', leave);
  }
}

/** Rejects if `work` neither ends nor calls `goesOn` for `ms` milliseconds. */
export async function withIdleTimeout<Result>(
  ms: number,
  work: (goesOn: () => void) => Promise<Result>,
): Promise<Result> {
  let timer: NodeJS.Timeout | undefined;
  const silence = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new Error('ETIMEDOUT')), ms);
  });
  try {
    return await Promise.race([work(() => timer?.refresh()), silence]);
  } finally {
    clearTimeout(timer);
  }
}
