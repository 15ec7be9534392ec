import { execFileSync } from 'node:child_process';
import { readlinkSync } from 'node:fs';
import { join } from 'node:path';

/** Whether a process is the browser of this profile: its number may have gone to another program since. Nothing when nobody can tell. */
export function isBrowserOf(profileFolder: string, pid: number): boolean | undefined {
  try {
    const commandLine = execFileSync('ps', ['-ww', '-o', 'args=', '-p', String(pid)], { encoding: 'utf8' });
    return commandLine.includes(`--user-data-dir=${profileFolder} `);
  } catch {
    return undefined;
  }
}

/**
 * Ends the browser that still holds this profile although the process it worked for was killed. Most end by themselves
 * when their pipes close; one that doesn't would keep the program from ever starting again.
 */
export function endLeftBrowser(profileFolder: string): void {
  if (process.platform === 'win32') return;
  try {
    const owner = readlinkSync(join(profileFolder, 'SingletonLock'));
    const pid = Number(owner.slice(owner.lastIndexOf('-') + 1));
    if (isBrowserOf(profileFolder, pid)) process.kill(pid, 'SIGKILL');
  } catch {
    // Nobody holds it any more.
  }
}
