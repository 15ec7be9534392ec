/*
 * Checks both sides of the silence limit: work that never reports is rejected, and work that keeps
 * reporting may finish.
 */
import { setTimeout as sleep } from 'node:timers/promises';
import { expect, it } from 'vitest';
import { unlessSilent } from './sideBySide';

it('gives up work that has fallen silent, and waits for work that goes on', async () => {
  await expect(unlessSilent(50, () => new Promise(() => {}))).rejects.toThrow('ETIMEDOUT');
  const slow = async (goesOn: () => void) => {
    for (let step = 0; step < 5; step++) {
      // Five steps take about 1000 ms, more than the limit of 800, so the work survives only
      // through `goesOn`.
      await sleep(200);
      goesOn();
    }
    return 'done';
  };
  expect(await unlessSilent(800, slow)).toBe('done');
});
