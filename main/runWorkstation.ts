import { startShell, type DesktopShell, type Instance, type Start } from '../platform/shell';
import { PATH_TO_APP_DATA_DIR } from '../src/constants/paths';
import { offerDatabaseRecovery } from './startup/offerDatabaseRecovery';
import { onEndSignal } from './quit/onEndSignal';
import { shellOptions } from './shellOptions';
import { NO_DISPLAY_HINT } from './startup/noDisplayHint';
import { openPages } from './windows/openPages';

/** Starts the program, after `claimInstance` has made this process the only one that uses the data folder. */
export async function runWorkstation(instance: Instance, start: Start): Promise<void> {
  const shell = startShell(shellOptions(PATH_TO_APP_DATA_DIR));
  const windows = shell.then(openPages);
  const preloader = windows.then((both) => both.preloader);
  // Prevents an unhandled rejection. If the shell fails, `await shell` below throws the error.
  preloader.catch(() => {});
  // Until the application is ready, later starts are queued and only bring the preloader to the front.
  const later: Start[] = [];
  const end = (own: DesktopShell, exitCode = 1) =>
    quitBeforeStartup(own, instance, [start, ...later], exitCode);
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
      // Without a display, the user cannot see the question about the database. The next start that has a display then replaces
      // this process.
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
  if (isHeadless) console.log(`Экран не найден: программа работает без окна. ${NO_DISPLAY_HINT}`);
}

async function quitBeforeStartup(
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
