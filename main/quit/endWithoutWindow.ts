import { report } from '../../src/backend/report';
import { SECTION } from '../../src/constants/sections';
import type { Application } from '../Application';
import { quitApp } from './quitApp';
import { showStartupError } from '../startup/showStartupError';

/**
 * Operations without progress for this long are probably blocked by an unreachable network drive. Waiting longer would keep the
 * user from starting the program again.
 */
const STUCK_AFTER_MS = 10 * 60_000;

/**
 * Called when the browser can no longer show any window. Tells the user why, and quits when all running operations have ended.
 */
export async function endWithoutWindow(app: Application, error: Error): Promise<void> {
  const title = 'Окно программы закрыто из-за сбоя браузера';
  report(error, { title, service: SECTION.program, operation: 'Системная операция' });
  const outlook = 'Начатая работа продолжается. Когда она закончится, программа завершится сама.';
  const tell = () => showStartupError(error, app.isBusy.isEmpty ? undefined : outlook);
  // Without a window, later starts can only show the message again, and their commands of web services are cancelled.
  app.instance.onSecondStart((next) => {
    app.pendingAPIOperations.giveUp([next]);
    void tell();
  });
  app.pendingAPIOperations.giveUp(app.starts.end());
  void app.shell.setTray(undefined).catch(() => {});
  await tell();
  await app.isBusy.whenEmptyOrStuck(STUCK_AFTER_MS);
  process.exitCode = 1;
  await quitApp(app, true);
}
