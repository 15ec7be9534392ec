import { spawn } from 'node:child_process';
import { platform } from 'node:os';

/** What the system installs programs from: on Linux the tool of one family tells. */
export async function packageType(): Promise<'msi' | 'pkg' | 'deb' | 'rpm'> {
  if (platform() === 'win32') return 'msi';
  if (platform() === 'darwin') return 'pkg';
  return new Promise((resolve) => {
    spawn('dpkg', ['--help'], { stdio: 'ignore' })
      .once('spawn', () => resolve('deb'))
      .once('error', () => resolve('rpm'));
  });
}
