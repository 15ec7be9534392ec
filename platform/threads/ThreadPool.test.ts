/*
 * Checks the pool with real worker threads, driven by a small script that answers, fails, crashes
 * or waits as the fields of its message tell it. Each test builds its own pool and judges it by
 * how the promises of `run` settle. A shared counter proves that calls overlap in time.
 */
import { expect, it } from 'vitest';
import { testFile } from '../crypto/test/openssl';
import { ThreadPool } from './ThreadPool';

const THREADS = 3;
const script = testFile(
  'thread.cjs',
  `const { parentPort, threadId } = require('node:worker_threads');
  parentPort.on('message', ({ id, message: { met, all, fail, crash, slow } = {}, isCancelled }) => {
    if (isCancelled) parentPort.postMessage({ id, error: new Error('given up') });
    else if (slow) parentPort.postMessage({ id, isWaiting: true });
    else if (crash === 'exit') process.exit(1);
    else if (crash) setImmediate(() => { throw new Error('crashed'); });
    else if (fail) parentPort.postMessage({ id, error: new Error(fail) });
    else {
      if (met) Atomics.add(met, 0, 1);
      const answer = () => {
        if (met && Atomics.load(met, 0) < all) setTimeout(answer, 5);
        else parentPort.postMessage({ id, result: threadId });
      };
      answer();
    }
  });`,
);

/** Calls that answer only once all of them are running. */
const meeting = (all = THREADS) => {
  // Shared memory is not copied by `postMessage`, so the threads add to the same cell. With a
  // plain array, each would see its own 1 and poll for ever.
  const met = new Int32Array(new SharedArrayBuffer(4));
  return Array.from({ length: all }, () => ({ met, all }));
};

it('threads work side by side, and one that fails or crashes ends its own call only', async () => {
  const pool = new ThreadPool(() => script, THREADS);
  const calls = [...meeting(), { fail: 'refused' }, { crash: 'exit' }, { crash: 'throw' }, ...meeting()];
  // The last meeting needs three live threads again, so it settles only if the pool has replaced
  // the two that crashed.
  const outcomes = await Promise.allSettled(calls.map((call) => pool.run(call)));
  expect(outcomes.map(({ status }) => status)).toEqual(
    calls.map((call) => ('met' in call ? 'fulfilled' : 'rejected')),
  );
  expect(
    outcomes.flatMap((outcome) => (outcome.status === 'rejected' ? [String(outcome.reason)] : [])),
  ).toEqual(['Error: refused', 'Error: The thread has stopped', 'Error: crashed']);
  expect(await pool.run({})).toEqual(expect.any(Number));
  await expect(pool.run(() => 'functions cannot be sent')).rejects.toThrow();
});

it('starts a further thread for whoever waits while all the others hang', async () => {
  const pool = new ThreadPool(() => script, THREADS);
  // Five calls meet in a pool of three. The limit rises by one after each `PATIENCE_MS` without
  // progress, so this takes about two seconds.
  await Promise.all(meeting(THREADS + 2).map((call) => pool.run(call)));
});

it('calls that wait for the network keep no thread from other work, and can be given up', async () => {
  const pool = new ThreadPool(() => script, 2);
  const stop = new AbortController();
  const slow = Array.from({ length: 5 }, () => pool.run({ slow: true }, stop.signal));
  expect(await pool.run({})).toEqual(expect.any(Number));
  // The rejections carry the script's own text, so they come from the threads: the five calls had
  // left the queue before the later call was answered.
  stop.abort();
  const outcomes = await Promise.allSettled(slow);
  expect(outcomes.map((outcome) => 'reason' in outcome && String(outcome.reason))).toEqual(
    slow.map(() => 'Error: given up'),
  );
});
