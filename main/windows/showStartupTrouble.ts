import type { DesktopShell } from '../../platform/shell';
import type { StartupProblem } from '../../src/types/StartupProblem';
import { bridgeScript } from './bridge';

/**
 * Shows a window with a problem that keeps the program from starting. Returns what the user chooses to do, and rejects if no
 * window can be shown.
 */
export async function showStartupTrouble(
  shell: DesktopShell,
  trouble: StartupProblem,
): Promise<StartupProblem['ways'][number] | 'quit'> {
  const window = shell.openWindow({
    page: 'trouble.html',
    // If there is a backup to restore, the page has one more sentence and button.
    ...(trouble.copyOf ? { width: 720, height: 480 } : { width: 560, height: 420 }),
    isResizable: false,
    messages: { toMain: { names: [...trouble.ways, 'quit'] }, toPage: { names: ['trouble'] } },
    script: bridgeScript,
  });
  window.send('trouble', trouble);
  const choice = await new Promise<string>((resolve, reject) => {
    window.on('message', ({ name }) => resolve(name));
    window.on('closed', () => resolve('quit'));
    shell.onFailure(reject);
  });
  await window.close();
  return trouble.ways.find((way) => way === choice) ?? 'quit';
}
