import { createHash } from 'node:crypto';
import { realpath } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { lock } from 'proper-lockfile';
import { asErrorMsg } from '../failure';

/** The clocks of two computers may differ by seconds; a program that was killed holds others up for as long. */
const STALE_MS = 60_000;
/** Network drives may show others the age that a lock had half a minute ago: it must not look abandoned then. */
const SIGN_OF_LIFE_MS = 5000;
/** Longer than a lock whose owner has gone stands. */
const PATIENCE_MS = 300_000;
/** While a lock is being removed, some systems refuse the next one. */
const REFUSED_MS = 500;

/** The same for everybody who works in the folder; the file's own name may be as long as names can be. */
const lockOf = (path: string): string => {
  const name = createHash('sha256').update(basename(path).normalize().toLowerCase()).digest('hex');
  return join(dirname(path), `.${name.slice(0, 24)}.lock`);
};

async function acquire(
  file: string,
  onCompromised: () => void,
  stop?: AbortSignal,
): Promise<() => Promise<void>> {
  const lockfilePath = lockOf(file);
  const options = { lockfilePath, realpath: false, stale: STALE_MS, update: SIGN_OF_LIFE_MS, onCompromised };
  const start = Date.now();
  for (;;) {
    stop?.throwIfAborted();
    try {
      return await lock(file, options);
    } catch (error) {
      const isHeld = (error as NodeJS.ErrnoException).code === 'ELOCKED';
      if (Date.now() - start > (isHeld ? PATIENCE_MS : REFUSED_MS)) {
        const title = `Не удалось сохранить файл ${basename(file)}`;
        throw asErrorMsg(isHeld ? new Error('Файл занят другой программой') : error, 'whileLocked', {
          title,
        });
      }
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
  work: (expectLocked: () => void) => Promise<Result>,
  stop?: AbortSignal,
): Promise<Result> {
  const file = await realpath(path);
  let isLost = false;
  const release = await acquire(file, () => (isLost = true), stop);
  try {
    return await work(() => {
      if (isLost) throw new Error('Файл мог измениться во время подписания, подпишите его ещё раз');
    });
  } finally {
    // What was written counts, whatever becomes of the lock.
    await release().catch(() => {});
  }
}
