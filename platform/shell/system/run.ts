import { spawn } from 'node:child_process';

interface RunOptions {
  readonly limitMs?: number;
  /** Windows: the words are quoted already, for a program that reads its command line in its own way. */
  readonly isVerbatim?: boolean;
}

/**
 * Runs a program to its end; rejects with what it said when it failed. Some programs that open a file stay until
 * the file is closed: with `limitMs` one that is still running by then has done its part.
 */
export function run(
  program: string,
  args: readonly string[],
  { limitMs, isVerbatim }: RunOptions = {},
): Promise<void> {
  return new Promise((resolve, reject) => {
    const child = spawn(program, args, {
      // Whoever opens a file there may outlive this process, and would be killed by his next warning into a broken pipe.
      stdio: ['ignore', 'ignore', limitMs === undefined ? 'pipe' : 'ignore'],
      detached: limitMs !== undefined,
      windowsVerbatimArguments: isVerbatim,
    });
    let output = '';
    child.stderr?.on('data', (text: Buffer) => (output = (output + text.toString()).slice(-500)));
    const timer = limitMs === undefined ? undefined : setTimeout(resolve, limitMs);
    child.on('error', reject);
    child.on('exit', (code) => {
      clearTimeout(timer);
      if (code === 0) resolve();
      // The last line tells the outcome; those before it, what was tried.
      else reject(new Error(output.trim().split('\n').pop() || `${program} failed (code ${code})`));
    });
    if (limitMs !== undefined) child.unref();
  });
}
