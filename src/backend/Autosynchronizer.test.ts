/*
 * Checks when a periodic job runs, using a faked clock instead of real waiting. Each test creates
 * a job, whose constructor already starts the first timer, and then advances the clock step by
 * step. Callbacks that take time wait on the same clock.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { Autosynchronizer } from './Autosynchronizer';

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

function aJob(gap: number, delay: number, run: () => Promise<void>) {
  const job = new Autosynchronizer(gap, delay);
  job.syncCallbackAsync = run;
  return job;
}

const wait = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms));

it('waits one gap after the end of each run, also after a failed one', async () => {
  const starts: number[] = [];
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const begin = Date.now();
  aJob(1000, 50, async () => {
    starts.push(Date.now() - begin);
    await wait(300);
    if (starts.length === 1) throw new Error('no connection');
  });
  await vi.advanceTimersByTimeAsync(3000);
  // The first run lasts from 50 to 350, so the next starts 1000 later, at 1350, and the third at
  // 2650.
  expect(starts).toEqual([50, 1350, 2650]);
});

it('runs once more after a run during which it was asked for, never beside it', async () => {
  let running = 0;
  let runs = 0;
  const job = aJob(10_000, 10, async () => {
    runs++;
    expect(++running).toBe(1);
    await wait(500);
    running--;
  });
  await vi.advanceTimersByTimeAsync(100);
  // The run that began at 10 lasts until 510. Both calls set the same flag, so only one run
  // follows.
  job.forceNextSync();
  job.forceNextSync();
  await vi.advanceTimersByTimeAsync(5000);
  expect(runs).toBe(2);
});

it('does not fire at once for a gap longer than a timer can hold', async () => {
  const run = vi.fn(async () => {});
  // The delay 0 falls back to the gap, whose 3,456,000,000 ms exceed the limit of 2,147,483,647.
  aJob(40 * 86_400_000, 0, run);
  await vi.advanceTimersByTimeAsync(1000);
  expect(run).not.toHaveBeenCalled();
});

it('ends only after the run under way when it is shut down', async () => {
  let isDone = false;
  const job = aJob(1000, 10, async () => {
    await wait(200);
    isDone = true;
  });
  await vi.advanceTimersByTimeAsync(50);
  const end = job.Shutdown().then(() => expect(isDone).toBe(true));
  await vi.advanceTimersByTimeAsync(5000);
  await end;
  expect(vi.getTimerCount()).toBe(0);
});
