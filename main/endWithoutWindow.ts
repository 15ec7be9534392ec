import { report } from '../src/backend/report';
import type { Application } from './Application';
import { quitApp } from './quitApp';
import { showObstacle } from './showObstacle';

/** The window does not come back. The user is told why; running work ends before the program does. */
export async function endWithoutWindow(app: Application, error: Error): Promise<void> {
  const title = 'Окно программы закрыто из-за сбоя браузера';
  report(error, { title, service: 'Кворвекс ГОСТ', operation: 'Системная операция' });
  const outlook = 'Начатая работа продолжается. Когда она закончится, программа завершится сама.';
  const tell = () => showObstacle(error, app.isBusy.isEmpty ? undefined : outlook);
  // Nothing else on the screen would answer to one more start.
  app.instance.onSecondStart(() => void tell());
  void app.shell.setTray(undefined).catch(() => {});
  await tell();
  await app.isBusy.whenEmpty();
  process.exitCode = 1;
  await quitApp(app, true);
}
