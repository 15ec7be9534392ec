/*
 * Plays a rival program by creating, touching and removing the lock folder by hand, at the path
 * that `lockedFile` finds out, to check when `whileLocked` takes over a lock and when it reports
 * its own as lost.
 */
import { mkdirSync, mkdtempSync, readdirSync, rmdirSync, utimesSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { expect, it, vi } from 'vitest';
import { whileLocked } from './whileLocked';

async function lockedFile(): Promise<{ file: string; lock: string }> {
  const folder = mkdtempSync(join(tmpdir(), 'lock.'));
  const file = join(folder, 'договор.sig');
  writeFileSync(file, '');
  const lock = await whileLocked(file, () => Promise.resolve(readdirSync(folder)[0]!));
  expect(readdirSync(folder)).toEqual(['договор.sig']);
  return { file, lock: join(folder, lock) };
}

it('waits for an owner whose clock is far behind, until he has shown himself for a minute no more', async () => {
  const { file, lock } = await lockedFile();
  const clock = vi.spyOn(performance, 'now').mockReturnValue(0);
  mkdirSync(lock);
  let isOurs = false;
  const done = whileLocked(file, () => Promise.resolve((isOurs = true)));
  // Each touch is noticed while the clock still shows the previous step, so the lock looks 40 s
  // old at each check, below the limit of 60 s.
  for (const second of [40, 80, 120]) {
    utimesSync(lock, second, second);
    await sleep(300);
    clock.mockReturnValue(second * 1000);
    await sleep(300);
    expect(isOurs).toBe(false);
  }
  // The last touch was noticed at 80 s, so 101 s have passed without a change.
  clock.mockReturnValue(181_000);
  await done;
  clock.mockRestore();
});

it('writes nothing once somebody else has taken the lock for abandoned', async () => {
  const { file, lock } = await lockedFile();
  await whileLocked(file, async (expectLocked) => {
    await expectLocked();
    rmdirSync(lock);
    await expect(expectLocked()).rejects.toThrow('Файл мог измениться');
    mkdirSync(lock);
    await expect(expectLocked()).rejects.toThrow('Файл мог измениться');
  });
  // The document and the other owner's lock remain: releasing must not delete a lock that was
  // taken over.
  expect(readdirSync(join(lock, '..'))).toHaveLength(2);
});
