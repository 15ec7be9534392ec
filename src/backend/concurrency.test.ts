/*
 * Runs the idle timeout on real timers, against silent and active work.
 */
import { setTimeout as sleep } from 'node:timers/promises';
import { expect, it } from 'vitest';
import { withIdleTimeout } from './concurrency';

it('gives up work that has fallen silent, and waits for work that goes on', async () => {
  await expect(withIdleTimeout(50, () => new Promise(() => {}))).rejects.toThrow('ETIMEDOUT');
  const slow = async (goesOn: () => void) => {
    for (let step = 0; step < 5; step++) {
      await sleep(200);
      goesOn();
    }
    return 'done';
  };
  // Five pauses of 200 ms exceed 800 ms in total, so this passes only because `goesOn` restarts
  // the timer.
  expect(await withIdleTimeout(800, slow)).toBe('done');
});
