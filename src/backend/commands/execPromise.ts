import { execFile } from 'node:child_process';
import { promisify } from 'node:util';

const run = promisify(execFile);

/**
 * Runs a program and gives what it printed. Arguments stay apart from the program's name, so no shell reads
 * them. Fails with the system's error, also after a minute; the program is then stopped.
 */
export async function execPromise(program: string, args: readonly string[] = [], timeout = 60_000) {
  const { stdout } = await run(program, args, { timeout, windowsHide: true, maxBuffer: 64 * 1024 * 1024 });
  return stdout;
}
