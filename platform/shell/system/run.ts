import { spawn } from 'node:child_process';

interface RunOptions {
  readonly limitMs?: number;
  /** Windows only: passes `args` as they are, without adding quotes. */
  readonly isVerbatim?: boolean;
}

/**
 * Runs a program until it ends, and rejects with its error output if it fails. Some programs that open a file run until
 * the file is closed: with `limitMs`, a program that still runs after this time counts as successful, and the error output is
 * not read.
 */
export function run(
  program: string,
  args: readonly string[],
  { limitMs, isVerbatim }: RunOptions = {},
): Promise<void> {
  return new Promise((resolve, reject) => {
    const child = spawn(program, args, {
      // With `limitMs`, the program may outlive this process. A pipe would then be broken, and the
      // program's next warning would kill it.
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
      // Reports only the last line of the output, which is the actual error. The lines before it list what the program has tried.
      else reject(new Error(output.trim().split('\n').pop() || `${program} failed (code ${code})`));
    });
    if (limitMs !== undefined) child.unref();
  });
}
