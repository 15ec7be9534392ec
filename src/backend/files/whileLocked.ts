import { createHash } from 'node:crypto';
import { realpath, rmdir } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { asErrorMsg } from '../failure';
import { lastSignOf, LockFolder } from './LockFolder';

/**
 * So long without a sign of life, and the owner of a lock has gone: network drives may show the one of half a minute ago. It is
 * measured by one's own running clock, since those of two computers may differ by any time.
 */
const ABANDONED_MS = 60_000;
/** Longer than a lock whose owner has gone stands. */
const PATIENCE_MS = 300_000;
/** While a lock is being removed, some systems refuse the next one. */
const REFUSED_MS = 500;

/** The same for everybody who works in the folder; the file's own name may be as long as names can be. */
const lockOf = (path: string): string => {
  const name = createHash('sha256').update(basename(path).normalize().toLowerCase()).digest('hex');
  return join(dirname(path), `.${name.slice(0, 24)}.lock`);
};

/** Removes a lock once nobody has shown for long enough that he holds it. */
function removerOfAbandoned(lock: string): () => Promise<void> {
  let sign: number | undefined;
  let since = 0;
  return async () => {
    const now = await lastSignOf(lock);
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
      // Not all at the same moment.
      await sleep(20 + Math.random() * 100);
    }
  }
}

/**
 * Has several people's programs change one file of a shared folder in turn. `work` reads the file anew, and calls
 * `expectLocked` just before it writes: the computer may have slept for so long that somebody else has taken the file.
 * After `stop` nobody waits any more, and nothing is changed.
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
    // What was written counts, whatever becomes of the lock.
    await lock.release().catch(() => {});
  }
}
