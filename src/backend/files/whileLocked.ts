import { createHash } from 'node:crypto';
import { realpath } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { lock } from 'proper-lockfile';

/** The clocks of two computers may differ by seconds; a program that was killed holds others up for as long. */
const STALE_MS = 60_000;

/** Longer than a lock whose owner has gone stands: some five minutes. */
const PATIENCE = { retries: 1000, minTimeout: 30, maxTimeout: 300, factor: 1.3, randomize: true };

/** The same for everybody who works in the folder; the file's own name may be as long as names can be. */
const lockOf = (path: string): string => {
  const name = createHash('sha256').update(basename(path).normalize().toLowerCase()).digest('hex');
  return join(dirname(path), `.${name.slice(0, 24)}.lock`);
};

/**
 * Has several people's programs change one file of a shared folder in turn. `work` reads the file anew, and calls
 * `expectLocked` just before it writes: the computer may have slept for so long that somebody else has taken the file.
 */
export async function whileLocked<Result>(
  path: string,
  work: (expectLocked: () => void) => Promise<Result>,
): Promise<Result> {
  const file = await realpath(path);
  let isLost = false;
  const release = await lock(file, {
    lockfilePath: lockOf(file),
    realpath: false,
    stale: STALE_MS,
    retries: PATIENCE,
    onCompromised: () => (isLost = true),
  }).catch((error: NodeJS.ErrnoException) => {
    throw error.code === 'ELOCKED' ? new Error('Файл занят другой программой') : error;
  });
  try {
    return await work(() => {
      if (isLost) throw new Error('Файл мог измениться во время подписания, подпишите его ещё раз');
    });
  } finally {
    // What was written counts, whatever becomes of the lock.
    await release().catch(() => {});
  }
}
