import { renameSync } from 'node:fs';
import { rename } from 'node:fs/promises';
import { setTimeout as wait } from 'node:timers/promises';

/** Error codes on Windows while another program, such as a virus scanner, has one of the files open. */
const HELD = process.platform === 'win32' ? ['EPERM', 'EACCES', 'EBUSY'] : [];
const PATIENCE_MS = 1000;
const GAP_MS = 50;

const mayTryAgain = (error: unknown, since: number): boolean =>
  HELD.includes((error as NodeJS.ErrnoException).code ?? '') && Date.now() - since < PATIENCE_MS;

/** Renames a file and replaces an existing one. Retries for up to a second while another program has one of them open. */
export async function renameFile(from: string, to: string): Promise<void> {
  for (const since = Date.now(); ; await wait(GAP_MS)) {
    try {
      return await rename(from, to);
    } catch (error) {
      if (!mayTryAgain(error, since)) throw error;
    }
  }
}

export function renameFileSync(from: string, to: string): void {
  const clock = new Int32Array(new SharedArrayBuffer(4));
  for (const since = Date.now(); ; Atomics.wait(clock, 0, 0, GAP_MS)) {
    try {
      return renameSync(from, to);
    } catch (error) {
      if (!mayTryAgain(error, since)) throw error;
    }
  }
}
