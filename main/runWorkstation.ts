import { startShell, type DesktopShell, type Instance, type Start } from '../platform/shell';
import { PATH_TO_APP_DATA_DIR } from '../src/constants/paths';
import { offerDatabaseRecovery } from './startup/offerDatabaseRecovery';
import { onEndSignal } from './quit/onEndSignal';
import { shellOptions } from './shellOptions';
import { WAY_TO_SEE } from './startup/noDisplayHint';
import { openPages } from './windows/openPages';

/** Starts everything in the instance that holds the data folder. */
export async function runWorkstation(instance: Instance, start: Start): Promise<void> {
  const shell = startShell(shellOptions(PATH_TO_APP_DATA_DIR));
  const windows = shell.then(openPages);
  const preloader = windows.then((both) => both.preloader);
  // What went wrong with the shell is told below, where it is waited for.
  preloader.catch(() => {});
  // Until the application stands, a later start brings the preloader to the front and waits.
  const later: Start[] = [];
  const end = (own: DesktopShell, exitCode = 1) => endWithout(own, instance, [start, ...later], exitCode);
  instance.onSecondStart((next) => {
    later.push(next);
    void preloader.then((window) => window.show()).catch(() => {});
  });
  const tellUpgrade = () => void preloader.then((window) => window.send('showUpgrade', true)).catch(() => {});
  shell.then(tellIfUnseen).catch(() => {});
  let ending: Promise<void> | undefined;
  const offSignal = onEndSignal(() => {
    ending ??= shell.then(
      (own) => end(own, 0),
      () => {},
    );
  });
  const { openDataFolder } = await import('../src/backend/dataFolder');
  for (;;) {
    try {
      await openDataFolder(tellUpgrade);
      break;
    } catch (error) {
      // Without a window nobody can see the question about the database: the program gives way to the next start, which can
      // show it.
      if ((await shell).isHeadless) instance.giveWay(() => void shell.then((own) => end(own)));
      if (!(await offerDatabaseRecovery(await shell, error))) return end(await shell);
    }
  }
  const { startApplication } = await import('./startApplication');
  const parts = { shell: await shell, windows: await windows };
  if (ending) return ending;
  offSignal();
  await startApplication({ ...parts, instance, start, later });
}

function tellIfUnseen({ isHeadless }: DesktopShell): void {
  if (isHeadless) console.log(`Экран не найден: программа работает без окна. ${WAY_TO_SEE}`);
}

async function endWithout(
  shell: DesktopShell,
  instance: Instance,
  starts: readonly Start[],
  exitCode: number,
): Promise<void> {
  instance.beginQuitting();
  await shell.quit();
  const { rejectLaunchCommands } = await import('./launch/rejectLaunchCommands');
  await rejectLaunchCommands(starts);
  await instance.release();
  process.exit(exitCode);
}
