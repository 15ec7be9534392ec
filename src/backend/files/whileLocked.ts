import { createHash } from 'node:crypto';
import { realpath, rmdir } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { asErrorMsg } from '../failure';
import { lastHeartbeatOf, LockFolder } from './LockFolder';

/**
 * A lock is abandoned if its modification time has not changed for this long. Network drives may report it half a minute late.
 * Measured with `performance.now()`, because the clocks of two computers may differ.
 */
const ABANDONED_MS = 60_000;
/** How long to wait for a lock. Longer than `ABANDONED_MS`, so that an abandoned lock is removed first. */
const PATIENCE_MS = 300_000;
/**
 * How long to retry if a lock cannot be created although no program holds it. Some systems reject a new lock while the old one is
 * being deleted.
 */
const REFUSED_MS = 500;

/**
 * The path of the lock, which is the same on all computers. It contains a hash, because the file name may already have the
 * maximum length.
 */
const lockOf = (path: string): string => {
  const name = createHash('sha256').update(basename(path).normalize().toLowerCase()).digest('hex');
  return join(dirname(path), `.${name.slice(0, 24)}.lock`);
};

/**
 * Returns a function that deletes the lock if its modification time has not changed for `ABANDONED_MS`. Call the function
 * repeatedly, because it compares the time with that of its earlier calls.
 */
function removerOfAbandoned(lock: string): () => Promise<void> {
  let sign: number | undefined;
  let since = 0;
  return async () => {
    const now = await lastHeartbeatOf(lock);
    if (now !== sign) {
      sign = now;
      since = performance.now();
    } else if (now !== undefined && performance.now() - since > ABANDONED_MS) await rmdir(lock);
  };
}

async function acquire(file: string, stop?: AbortSignal): Promise<LockFolder> {
  const path = lockOf(file);
  const removeAbandoned = removerOfAbandoned(path);
  const start = performance.now();
  for (;;) {
    stop?.throwIfAborted();
    try {
      return await LockFolder.make(path);
    } catch (error) {
      const isHeld = (error as NodeJS.ErrnoException).code === 'EEXIST';
      if (performance.now() - start > (isHeld ? PATIENCE_MS : REFUSED_MS)) {
        const title = `Не удалось сохранить файл ${basename(file)}`;
        throw asErrorMsg(isHeld ? new Error('Файл занят другой программой') : error, 'whileLocked', {
          title,
        });
      }
      if (isHeld) await removeAbandoned().catch(() => {});
      // Wait for a random time, so that programs do not all retry at the same moment.
      await sleep(20 + Math.random() * 100);
    }
  }
}

/**
 * Runs `work` while a lock keeps other computers from changing the file. `work` must read the file itself, and call
 * `expectLocked` right before writing: it throws if the lock was lost, for example while the computer was asleep. Aborting `stop`
 * ends the wait for the lock.
 */
export async function whileLocked<Result>(
  path: string,
  work: (expectLocked: () => Promise<void>) => Promise<Result>,
  stop?: AbortSignal,
): Promise<Result> {
  const file = await realpath(path);
  const lock = await acquire(file, stop);
  try {
    return await work(async () => {
      if (!(await lock.isHeld()))
        throw new Error('Файл мог измениться во время подписания, подпишите его ещё раз');
    });
  } finally {
    // The file is written, so an error here does not matter. Other programs remove the lock as abandoned.
    await lock.release().catch(() => {});
  }
}
