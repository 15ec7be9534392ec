import { expect, it } from 'vitest';
import { testFile } from '../test/openssl';
import { ThreadPool } from './ThreadPool';

const script = testFile(
  'thread.cjs',
  `const { parentPort, threadId } = require('node:worker_threads');
  parentPort.on('message', ({ wait = 0, fail, crash }) => {
    if (crash === 'exit') process.exit(1);
    if (crash) setImmediate(() => { throw new Error('crashed'); });
    else setTimeout(() => parentPort.postMessage(fail ? { error: new Error(fail) } : { result: threadId }), wait);
  });`,
);

it('threads work side by side, and one that fails or crashes ends its own call only', async () => {
  const pool = new ThreadPool(() => script, 3);
  const start = performance.now();
  const calls = [
    ...Array.from({ length: 6 }, () => ({ wait: 100 })),
    { fail: 'refused' },
    { crash: 'exit' },
    { crash: 'throw' },
    ...Array.from({ length: 6 }, () => ({ wait: 100 })),
  ];
  const outcomes = await Promise.allSettled(calls.map((call) => pool.run(call)));
  expect(performance.now() - start).toBeLessThan(calls.length * 100);
  expect(outcomes.map(({ status }) => status)).toEqual(
    calls.map((call) => ('wait' in call ? 'fulfilled' : 'rejected')),
  );
  expect(
    outcomes.flatMap((outcome) => (outcome.status === 'rejected' ? [String(outcome.reason)] : [])),
  ).toEqual(['Error: refused', 'Error: The thread has stopped', 'Error: crashed']);
  expect(await pool.run({})).toEqual(expect.any(Number));
  await expect(pool.run(() => 'functions cannot be sent')).rejects.toThrow();
});
