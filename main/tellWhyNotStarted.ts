import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { startShell } from '../platform/shell';
import { shellOptions } from './shellOptions';
import { tellTrouble } from './windows/tellTrouble';

/** Shows on the screen what keeps the program from starting: who has clicked on its icon sees no terminal. */
export async function tellWhyNotStarted(reason: string): Promise<void> {
  // The data folder itself may be what is wrong.
  const folder = mkdtempSync(join(tmpdir(), 'quorvex-'));
  try {
    const shell = await startShell(shellOptions(folder));
    if (!shell.isHeadless) await tellTrouble(shell, { title: 'Программа не запущена', reason, ways: [] });
    await shell.quit();
  } finally {
    rmSync(folder, { recursive: true, force: true });
  }
}
