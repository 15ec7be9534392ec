import { spawn } from 'node:child_process';

const PATIENCE_MS = 1000;

/**
 * Ends this process. `process.exit` may hang, because it waits for threads that access an unreachable network drive. So a helper
 * process kills this one after `PATIENCE_MS`, unless this one has ended before, which closes the pipe between them.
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
