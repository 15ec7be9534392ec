import { execFileSync } from 'node:child_process';
import { readlinkSync } from 'node:fs';
import { join } from 'node:path';

/**
 * Ends the browser that still holds this profile although the process it worked for was killed. Most end by themselves
 * when their pipes close; one that doesn't would keep the program from ever starting again.
 */
export function endLeftBrowser(profileFolder: string): void {
  if (process.platform === 'win32') return;
  try {
    const owner = readlinkSync(join(profileFolder, 'SingletonLock'));
    const pid = owner.slice(owner.lastIndexOf('-') + 1);
    // The number may have gone to another program since.
    const commandLine = execFileSync('ps', ['-ww', '-o', 'args=', '-p', pid], { encoding: 'utf8' });
    if (commandLine.includes(`--user-data-dir=${profileFolder} `)) process.kill(Number(pid), 'SIGKILL');
  } catch {
    // Nobody holds it any more.
  }
}
