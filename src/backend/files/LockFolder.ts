import { rmdirSync } from 'node:fs';
import { mkdir, rmdir, stat, utimes } from 'node:fs/promises';
import { isNotFoundError } from './exists';

/** How often the owner of a lock updates its modification time, to show that it is still in use. */
const SIGN_OF_LIFE_MS = 5000;
/** Modification times are rounded to this, because some file systems store them only in steps of two seconds. */
const EVEN_SECONDS_MS = 2000;

const held = new Set<string>();

// Release all locks when the process exits, so that other programs need not wait until they count as abandoned.
process.on('exit', () => {
  for (const path of held) {
    try {
      rmdirSync(path);
    } catch {
      // Other programs will remove the lock as abandoned.
    }
  }
});

/** Returns the modification time of a lock, as set by its owner's clock. Undefined if there is no lock. */
export async function lastHeartbeatOf(path: string): Promise<number | undefined> {
  try {
    return (await stat(path)).mtimeMs;
  } catch (error) {
    if (isNotFoundError(error)) return undefined;
    throw error;
  }
}

/** A lock between programs on several computers. The program that created the folder holds the lock. */
export class LockFolder {
  readonly #path: string;
  readonly #timer: NodeJS.Timeout;
  #lastSign?: number;
  #isLost = false;
  #work: Promise<void>;

  private constructor(path: string) {
    this.#path = path;
    held.add(path);
    this.#work = this.#giveSign();
    this.#timer = setInterval(() => {
      this.#work = this.#work.then(async () => {
        if (await this.#look()) await this.#giveSign();
      });
    }, SIGN_OF_LIFE_MS).unref();
  }

  /** Acquires the lock. Throws EEXIST while another program holds it. */
  static async make(path: string): Promise<LockFolder> {
    await mkdir(path);
    const lock = new LockFolder(path);
    await lock.#work;
    return lock;
  }

  /** Returns false if another program has removed the lock as abandoned, for example while this computer was asleep. */
  async isHeld(): Promise<boolean> {
    await this.#work;
    return this.#look();
  }

  async release(): Promise<void> {
    clearInterval(this.#timer);
    held.delete(this.#path);
    if (await this.isHeld()) await rmdir(this.#path);
  }

  async #giveSign(): Promise<void> {
    const now = new Date(Math.ceil(Date.now() / EVEN_SECONDS_MS) * EVEN_SECONDS_MS);
    // Some drives do not allow changing the time. There, a lock that is held for more than a minute looks abandoned, and another
    // program may remove it.
    await utimes(this.#path, now, now).catch(() => {});
    this.#lastSign = await lastHeartbeatOf(this.#path).catch(() => this.#lastSign);
  }

  /** Checks that nobody else has taken the lock. If the drive does not respond, the lock still counts as held. */
  async #look(): Promise<boolean> {
    const sign = await lastHeartbeatOf(this.#path).catch(() => this.#lastSign);
    if (sign === undefined || sign !== this.#lastSign) this.#isLost = true;
    return !this.#isLost;
  }
}
