import { execFileSync } from 'node:child_process';
import { readlinkSync } from 'node:fs';
import { join } from 'node:path';

/** Whether the process is this profile's browser, and not another program that has the same pid now. Undefined if `ps` fails. */
export function isBrowserOf(profileFolder: string, pid: number): boolean | undefined {
  try {
    const commandLine = execFileSync('ps', ['-ww', '-o', 'args=', '-p', String(pid)], { encoding: 'utf8' });
    return commandLine.includes(`--user-data-dir=${profileFolder} `);
  } catch {
    return undefined;
  }
}

/**
 * Kills a browser that still runs with this profile after an earlier process of this program was killed.
 * Most browsers end when their pipes close, but one that does not would block every later start.
 */
export function killLeftoverBrowser(profileFolder: string): void {
  if (process.platform === 'win32') return;
  try {
    const owner = readlinkSync(join(profileFolder, 'SingletonLock'));
    const pid = Number(owner.slice(owner.lastIndexOf('-') + 1));
    if (isBrowserOf(profileFolder, pid)) process.kill(pid, 'SIGKILL');
  } catch {
    // No browser uses the profile any more.
  }
}
