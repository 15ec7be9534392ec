import { report } from '../../src/backend/report';
import { SECTION } from '../../src/constants/sections';
import type { Application } from '../Application';
import { quitApp } from './quitApp';
import { showStartupError } from '../startup/showStartupError';

/** Work of which nothing has come for so long may hang on a silent network drive, and keep the next start out for good. */
const WORK_PATIENCE_MS = 10 * 60_000;

/** The window does not come back. The user is told why; running work ends before the program does. */
export async function endWithoutWindow(app: Application, error: Error): Promise<void> {
  const title = 'Окно программы закрыто из-за сбоя браузера';
  report(error, { title, service: SECTION.program, operation: 'Системная операция' });
  const outlook = 'Начатая работа продолжается. Когда она закончится, программа завершится сама.';
  const tell = () => showStartupError(error, app.isBusy.isEmpty ? undefined : outlook);
  // Without the window only this notice can answer somebody who starts the program once more, and nobody can serve an order.
  app.instance.onSecondStart((next) => {
    app.pendingAPIOperations.giveUp([next]);
    void tell();
  });
  app.pendingAPIOperations.giveUp(app.starts.end());
  void app.shell.setTray(undefined).catch(() => {});
  await tell();
  await app.isBusy.whenEmptyOrStuck(WORK_PATIENCE_MS);
  process.exitCode = 1;
  await quitApp(app, true);
}
