/*
 * Checks with real folders, sockets and processes that of several starts on one folder a single
 * one becomes the first, while the others hand their arguments over to it or learn that another
 * computer has the folder. `claimInstance` reports this as a state, and with `first` comes the
 * instance through which a test listens, gives way, quits and releases. Each test has a folder of
 * its own, and `claimFirst` also serves to show that a folder is free again.
 */
import { spawn } from 'node:child_process';
import { existsSync, mkdirSync, mkdtempSync, rmSync, utimesSync, writeFileSync } from 'node:fs';
import { hostname, tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { claimInstance } from './claimInstance';
import type { Claim, Instance, Start } from './types';

let folder: string;
// The last part takes 15 × 13 = 195 bytes in UTF-8, while Linux allows about 108 for a socket's
// path. Only its parent is created here.
beforeEach(() => {
  // Longer than the path of a socket may be.
  folder = join(mkdtempSync(join(tmpdir(), 'instance-')), 'данные '.repeat(15));
});
// Removes the parent, which is what `mkdtempSync` has made.
afterEach(() => rmSync(join(folder, '..'), { recursive: true, force: true }));

const startWith = (...args: string[]): Start => ({ args, folder: '/home/anna' });

/**
 * Throws the state itself, so that a failed test names what came instead of `first`.
 */
async function claimFirst(): Promise<Instance> {
  const claim = await claimInstance(folder, startWith());
  if (claim.state !== 'first') throw new Error(claim.state);
  return claim.instance;
}

test('later starts reach the first one, once each, also those from before it listened', async () => {
  const first = await claimFirst();
  // Nobody listens yet, so the first instance has to keep this start until `onSecondStart` is
  // called.
  expect(await claimInstance(folder, startWith('договор.pdf'))).toEqual({ state: 'handedOver' });
  const heard: Start[] = [];
  first.onSecondStart((start) => heard.push(start));
  await claimInstance(folder, startWith('quorvex://sign'));
  // About 1.7 MB, far more than a socket delivers in one piece, so the receiver must put the parts
  // together.
  const thousands = startWith(
    ...Array.from({ length: 20_000 }, (_, i) => `/home/anna/Договоры 2026 года/договор поставки № ${i}.pdf`),
  );
  await claimInstance(folder, thousands);
  expect(heard).toEqual([startWith('договор.pdf'), startWith('quorvex://sign'), thousands]);
  await first.release();
});

test('of many starts after a crash one becomes the first, and hears of all the others', async () => {
  await (await claimFirst()).release();
  // A killed process leaves its socket's file behind.
  const script = `require('net').createServer().listen('instance.socket', () => process.kill(process.pid, 'SIGKILL'))`;
  rmSync(join(folder, 'instance.socket'), { force: true });
  // The relative socket name keeps the path short, and waiting for the exit makes sure that nobody
  // listens on the file any more.
  await new Promise((resolve) =>
    spawn(process.execPath, ['-e', script], { cwd: folder }).on('exit', resolve),
  );

  const claims = await Promise.all(
    Array.from({ length: 8 }, (_, index) => claimInstance(folder, startWith(String(index)))),
  );
  const [first, ...more] = claims.filter(
    (claim): claim is Claim & { state: 'first' } => claim.state === 'first',
  );
  expect(more).toEqual([]);
  const heard: Start[] = [];
  first?.instance.onSecondStart((start) => heard.push(start));
  // Eight starts less the winner. They were handed over before this listener existed.
  expect(heard).toHaveLength(7);
  await first?.instance.release();
});

test('a start is not kept out by the lock of a killed one, also when the clock was set back since', async () => {
  const lock = join(folder, 'instance.lock');
  mkdirSync(lock, { recursive: true });
  // About 115 days ahead, in seconds as `utimesSync` expects. The lock's age comes out negative,
  // so waiting for it to grow old would take months.
  const inMonths = Date.now() / 1000 + 10_000_000;
  utimesSync(lock, inMonths, inMonths);
  await (await claimFirst()).release();
});

test('an instance without a screen gives way to a start that has one, and to no other', async () => {
  const unseen = await claimFirst();
  const heard: Start[] = [];
  unseen.onSecondStart((start) => heard.push(start));
  let timesAsked = 0;
  unseen.giveWay(() => {
    timesAsked++;
    // The delay shows that the new start waits for the release and does not take over as soon as
    // it has asked.
    setTimeout(() => void unseen.release(), 300);
  });
  const claim = (hasScreen: boolean, ...args: string[]) =>
    claimInstance(folder, startWith(...args), () => Promise.resolve(hasScreen));
  expect(await claim(false, 'a.pdf')).toEqual({ state: 'handedOver', isUnseen: true });
  // The start without a screen is handed over as usual, and the callback of `giveWay` is not
  // called.
  expect([timesAsked, heard]).toEqual([0, [startWith('a.pdf')]]);
  const next = await claim(true, 'b.pdf');
  if (next.state !== 'first') throw new Error(next.state);
  // Still one start heard: `b.pdf` was not handed over, because its own start became the first.
  expect([timesAsked, heard.length]).toEqual([1, 1]);
  await next.instance.release();
});

test('a start during quitting waits and becomes the first', async () => {
  const leaving = await claimFirst();
  leaving.beginQuitting();
  // Quitting is cancelled once before it happens.
  leaving.stay();
  expect(await claimInstance(folder, startWith())).toEqual({ state: 'handedOver' });
  leaving.beginQuitting();
  let isReleased = false;
  setTimeout(() => {
    isReleased = true;
    void leaving.release();
  }, 300);
  const next = await claimFirst();
  // Proves that the claim waited out the 300 ms instead of being handed over to an instance about
  // to end.
  expect(isReleased).toBe(true);
  await next.release();
});

// In the second case the host names are equal, so only the last word in the file tells the two
// computers apart.
test.each([
  ['another name', 'buhgalter', ''],
  ['the same name', hostname(), 'b0c5'],
])(
  'a folder on the network is left to a computer of %s until its program has ended',
  async (_, computer, machine) => {
    const lockFile = join(folder, 'instance.computer');
    // The folder has to exist before the test writes into it, and a release must take its own lock
    // file away.
    await (await claimFirst()).release();
    expect(existsSync(lockFile)).toBe(false);
    let count = 0;
    // The counter changes the content with each write, every two seconds, as a sign of life. Once
    // the timer is cleared the content stands still, and the next claim succeeds although the file
    // is there.
    const work = () => writeFileSync(lockFile, `${computer} ${++count} ${machine}\n`);
    work();
    const timer = setInterval(work, 2000);
    expect(await claimInstance(folder, startWith())).toEqual({ state: 'elsewhere', computer });
    clearInterval(timer);
    // The other program was killed, so its lock file is still there.
    const next = await claimFirst();
    await next.release();
  },
);
