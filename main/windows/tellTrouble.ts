import type { DesktopShell } from '../../platform/shell';
import type { Trouble } from '../../src/types/trouble';
import { bridgeScript } from './bridge';

/** Shows what keeps the program from starting; gives the way that the user chooses. Rejects when no window can be shown. */
export async function tellTrouble(
  shell: DesktopShell,
  trouble: Trouble,
): Promise<Trouble['ways'][number] | 'quit'> {
  const window = shell.openWindow({
    page: 'trouble.html',
    // One way more takes a sentence and a button more.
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
