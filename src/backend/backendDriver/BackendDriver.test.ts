/*
 * Runs the driver against real child processes, forked from small scripts in new temporary
 * folders, so the restart pauses pass in real time. `attach` is called once for each fork and
 * serves as the counter of starts.
 */
import { mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it, vi } from 'vitest';
import { BackendDriver } from './BackendDriver';

it('tries again when the system has refused to start the worker', async () => {
  const script = join(mkdtempSync(join(tmpdir(), 'worker-')), 'waits.cjs');
  writeFileSync(script, `process.on('disconnect', () => process.exit())`);
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const { execPath } = process;
  // `fork` launches `process.execPath`. The second `attach` puts it back, but that fork has
  // already failed by then, so the third start, a second later, is the first to get a pid.
  process.execPath = '/none';
  let starts = 0;
  // While the program is being updated, its runtime is missing for a moment.
  const driver = new BackendDriver(script, {
    attach: () => void (++starts === 2 && (process.execPath = execPath)),
  });
  await vi.waitFor(() => expect(driver.getProcess()?.pid).toBeDefined());
  await driver.stop();
  expect(starts).toBe(3);
});

it('starts a worker that cannot run at growing pauses, tells of it, and stops for good', async () => {
  const script = join(mkdtempSync(join(tmpdir(), 'worker-')), 'ends.cjs');
  writeFileSync(script, 'process.exit(1)');
  const starts: number[] = [];
  const driver = await new Promise<BackendDriver>((resolve) => {
    const attach = () => void starts.push(performance.now());
    const started = new BackendDriver(script, { attach, onTrouble: () => resolve(started) });
  });
  expect(starts).toHaveLength(3);
  expect(starts[2]! - starts[1]!).toBeGreaterThan(950);
  await driver.stop();
  // The pause after the third failure is 2000 ms, so a timer that `stop` had not cleared would
  // fire within this wait.
  await new Promise((resolve) => setTimeout(resolve, 2100));
  expect(starts).toHaveLength(3);
});
