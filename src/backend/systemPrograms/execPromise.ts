import { execFile } from 'node:child_process';
import { promisify } from 'node:util';

const run = promisify(execFile);

/**
 * Runs a program without a shell and returns its output. Rejects with the system's error, also if the program is killed after
 * `timeout` milliseconds.
 */
export async function execPromise(program: string, args: readonly string[] = [], timeout = 60_000) {
  const { stdout } = await run(program, args, { timeout, windowsHide: true, maxBuffer: 64 * 1024 * 1024 });
  return stdout;
}
