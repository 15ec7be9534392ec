import { mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { BackendDriver } from './BackendDriver';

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
  await new Promise((resolve) => setTimeout(resolve, 2100));
  expect(starts).toHaveLength(3);
});
