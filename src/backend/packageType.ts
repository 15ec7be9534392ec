import { spawn } from 'node:child_process';
import { platform } from 'node:os';

/** Returns the type of installation packages on this system. Linux systems with the `dpkg` command use "deb", others "rpm". */
export async function packageType(): Promise<'msi' | 'pkg' | 'deb' | 'rpm'> {
  if (platform() === 'win32') return 'msi';
  if (platform() === 'darwin') return 'pkg';
  return new Promise((resolve) => {
    spawn('dpkg', ['--help'], { stdio: 'ignore' })
      .once('spawn', () => resolve('deb'))
      .once('error', () => resolve('rpm'));
  });
}
