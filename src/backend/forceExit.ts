import { spawn } from 'node:child_process';

const PATIENCE_MS = 1000;

/**
 * Ends this process. Node.js waits for all its threads then, and one that hangs on a silent network drive never comes
 * back: another process looks after the end of this one, which closes the pipe between them.
 */
export function forceExit(): never {
  const end = `setTimeout(() => process.kill(${process.pid}, 'SIGKILL'), ${PATIENCE_MS})`;
  const script = `${end}; process.stdin.on('close', () => process.exit()).resume()`;
  try {
    spawn(process.execPath, ['-e', script], { stdio: ['pipe', 'ignore', 'ignore'], detached: true })
      .on('error', () => {})
      .unref();
  } catch (error) {
    console.error(error);
  }
  process.exit();
}
