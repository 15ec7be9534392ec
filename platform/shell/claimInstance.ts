import { createHash } from 'node:crypto';
import { closeSync, mkdirSync, openSync, realpathSync, rmSync, statSync } from 'node:fs';
import { connect, createServer, type Server, type Socket } from 'node:net';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { lock } from 'proper-lockfile';
import { type MachineLock, isLockAlive, isSameLock, acquireMachineLock, readOtherLock } from './machineLock';
import type { Claim, Instance, Start } from './types';
import { hasScreen } from './windows/findDisplay';

const ANSWER_LIMIT_MS = 5000;
/** The running instance may need this long to quit: half a minute for letters, then more for web services and workers. */
const QUITTING_LIMIT_MS = 60_000;
const GAP_MS = 100;
const ONE_MINUTE_MS = 60_000;
/**
 * Maximum length of a request in characters. Users may open thousands of files at once, so it exceeds
 * every system's limit for command lines.
 */
const LONGEST_START = 10_000_000;
const IS_WINDOWS = process.platform === 'win32';

/**
 * Replies of the running instance to a new start. "taken": it handles the start. "quitting": the new process must wait, then run
 * by itself. "unseen": the running instance has no screen and asks whether the new start has one.
 */
const ANSWERS = ['taken', 'quitting', 'unseen'] as const;
type Reply = (typeof ANSWERS)[number] | 'silent' | 'nobody';

interface Request extends Start {
  readonly hasScreen?: boolean;
}

/**
 * Makes this process the only one that uses a data folder, or passes its start to the one that runs
 * already. Call it before changing anything in the folder.
 */
export async function claimInstance(
  dataFolder: string,
  start: Start,
  findScreen: () => Promise<boolean> = hasScreen,
): Promise<Claim> {
  mkdirSync(dataFolder, { recursive: true, mode: 0o700 });
  const folder = realpathSync(dataFolder);
  const limit = Date.now() + QUITTING_LIMIT_MS;
  let request: Request = start;
  while (Date.now() < limit) {
    const reply = await handOver(folder, request);
    if (reply === 'taken') {
      return { state: 'handedOver', ...(request.hasScreen === false && { isUnseen: true }) };
    }
    if (reply === 'unseen') {
      request = { ...start, hasScreen: await findScreen() };
      continue;
    }
    if (reply === 'silent') return { state: 'unanswered' };
    if (reply === 'nobody') {
      const other = await readOtherLock(folder);
      if (other && (await isLockAlive(folder, other)))
        return { state: 'elsewhere', computer: other.computer };
      const instance = await becomeFirst(folder, other);
      if (instance) return { state: 'first', instance };
    }
    await wait(GAP_MS);
  }
  return { state: 'unanswered' };
}

/**
 * Makes this process the running instance. `staleLock` is the lock of another computer whose program has died. Returns undefined
 * if that lock has changed since then, or if another start was quicker. Each start deletes the socket file that a killed process
 * may have left behind. `instance.lock` keeps simultaneous starts from deleting each other's new sockets.
 */
async function becomeFirst(folder: string, staleLock?: MachineLock): Promise<Instance | undefined> {
  const lockfilePath = join(folder, 'instance.lock');
  removeOfFuture(lockfilePath);
  const unlock = await lock(folder, {
    lockfilePath,
    stale: 3000,
    retries: { retries: 100, minTimeout: 50, maxTimeout: 50 },
  });
  try {
    if ((await withAddress(folder, ask)) !== 'nobody') return undefined;
    if (!isSameLock(await readOtherLock(folder), staleLock)) return undefined;
    return await listen(folder);
  } finally {
    await unlock();
  }
}

/**
 * Deletes a lock file from the future. A killed start leaves its lock behind, and after the clock is
 * set back, it would look fresh for months.
 */
function removeOfFuture(lockfilePath: string): void {
  const found = statSync(lockfilePath, { throwIfNoEntry: false });
  if (found && found.mtimeMs > Date.now() + ONE_MINUTE_MS)
    rmSync(lockfilePath, { recursive: true, force: true });
}

/**
 * Calls `run` with the address of the socket. The address depends only on the data folder, so that all
 * starts that use this folder find the same socket.
 */
async function withAddress<T>(folder: string, run: (address: string) => Promise<T>): Promise<T> {
  if (IS_WINDOWS) {
    return run(`\\\\.\\pipe\\${createHash('sha256').update(folder.toLowerCase()).digest('hex')}`);
  }
  const socket = join(folder, 'instance.socket');
  if (process.platform !== 'linux') return run(socket);
  // Socket paths are limited to 107 bytes. The path of the opened folder is always short.
  const number = openSync(folder, 'r');
  try {
    return await run(`/proc/self/fd/${number}/instance.socket`);
  } finally {
    closeSync(number);
  }
}

const handOver = (folder: string, request: Request): Promise<Reply> =>
  withAddress(folder, (address) => ask(address, request));

/** Passes a start to the running instance. Without `request`, only checks whether there is one. */
function ask(address: string, request?: Request): Promise<Reply> {
  return new Promise((resolve) => {
    const socket = connect(address);
    let reply = '';
    const end = (result: Reply): void => {
      resolve(result);
      socket.destroy();
    };
    socket.setTimeout(ANSWER_LIMIT_MS, () => end('silent'));
    socket.on('data', (text) => (reply += text.toString()));
    // If the connection closes without one of the `ANSWERS`, the running instance has just died.
    socket.on('close', () => end(ANSWERS.find((answer) => answer === reply) ?? 'nobody'));
    socket.on('error', () => end('nobody'));
    socket.write(`${JSON.stringify(request ?? null)}\n`);
  });
}

/**
 * Error codes of drives that do not support sockets. Such drives also lack the symbolic links that the browser's profile
 * needs, so the user must move the data folder.
 */
const NO_SOCKETS = ['EPERM', 'EIO', 'ENOTSUP', 'EOPNOTSUPP', 'ENOSYS'];

function explained(error: Error, folder: string): Error {
  if (!NO_SOCKETS.includes((error as NodeJS.ErrnoException).code ?? '')) return error;
  const text = `Диск не подходит для папки данных ${folder}. Перенесите её на диск компьютера, не FAT и не exFAT`;
  return new Error(`${text} (${error.message})`, { cause: error });
}

async function listen(folder: string): Promise<Instance> {
  let isQuitting = false;
  let listener: ((start: Start) => void) | undefined;
  let leave: (() => void) | undefined;
  const early: Start[] = [];
  const answer = (socket: Socket, text: string): void => {
    let request: Request | null;
    try {
      request = JSON.parse(text) as Request | null;
    } catch {
      socket.destroy();
      return;
    }
    if (leave && request && !isQuitting) {
      if (request.hasScreen === undefined) {
        socket.end('unseen');
        return;
      }
      if (request.hasScreen) {
        isQuitting = true;
        leave();
      }
    }
    socket.end(isQuitting ? 'quitting' : 'taken');
    if (!request || isQuitting) return;
    const start: Start = { args: request.args, folder: request.folder, at: request.at };
    if (listener) listener(start);
    else early.push(start);
  };
  const take = (socket: Socket): void => {
    let text = '';
    socket.on('error', () => {});
    socket.setTimeout(ANSWER_LIMIT_MS, () => socket.destroy());
    socket.setEncoding('utf8').on('data', (part) => {
      text += part.toString();
      if (text.length > LONGEST_START) socket.destroy();
      else if (text.endsWith('\n')) answer(socket, text);
    });
  };
  const server: Server = createServer(take);
  await withAddress(folder, async (address) => {
    if (!IS_WINDOWS) rmSync(address, { force: true });
    await new Promise<void>((resolve, reject) => {
      server.on('error', (error) => reject(explained(error, folder)));
      server.listen(address, resolve);
    });
  });
  // The server alone must not keep this process alive.
  server.unref();
  const unmark = await acquireMachineLock(folder);
  return {
    onSecondStart(next) {
      listener = next;
      for (const start of early.splice(0)) next(start);
    },
    giveWay(next) {
      leave = next;
    },
    beginQuitting() {
      isQuitting = true;
    },
    stay() {
      isQuitting = false;
    },
    async release() {
      isQuitting = true;
      unmark();
      // On Linux, `close` leaves the socket file behind, because the server was bound to a path in /proc/self/fd that is no
      // longer valid (see `withAddress`). Do not delete the file afterwards: it may already belong to the next instance.
      await new Promise((resolve) => server.close(resolve));
    },
  };
}
