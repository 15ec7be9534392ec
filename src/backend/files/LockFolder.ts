import { rmdirSync } from 'node:fs';
import { mkdir, rmdir, stat, utimes } from 'node:fs/promises';
import { isGone } from './exists';

/** How often the owner of a lock shows that he is still there. */
const SIGN_OF_LIFE_MS = 5000;
/** All drives keep such times exactly. */
const EVEN_SECONDS_MS = 2000;

const held = new Set<string>();

// Nobody has to wait for a program that has ended in order.
process.on('exit', () => {
  for (const path of held) {
    try {
      rmdirSync(path);
    } catch {
      // The next one finds it abandoned.
    }
  }
});

/** When the owner of a lock gave his last sign of life, by his clock; undefined when there is no lock. */
export async function lastSignOf(path: string): Promise<number | undefined> {
  try {
    return (await stat(path)).mtimeMs;
  } catch (error) {
    if (isGone(error)) return undefined;
    throw error;
  }
}

/** A lock between the programs of several computers: whoever has made the folder holds it. */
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

  /** Fails with EEXIST while somebody else holds it. */
  static async make(path: string): Promise<LockFolder> {
    await mkdir(path);
    const lock = new LockFolder(path);
    await lock.#work;
    return lock;
  }

  /** False once somebody else has taken it for abandoned: the computer may have slept for long. */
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
    // Refused by some drives: the lock then looks abandoned when it is held for long.
    await utimes(this.#path, now, now).catch(() => {});
    this.#lastSign = await lastSignOf(this.#path).catch(() => this.#lastSign);
  }

  /** A drive that does not answer for a moment has lost nothing yet. */
  async #look(): Promise<boolean> {
    const sign = await lastSignOf(this.#path).catch(() => this.#lastSign);
    if (sign === undefined || sign !== this.#lastSign) this.#isLost = true;
    return !this.#isLost;
  }
}
