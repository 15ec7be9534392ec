import { rm } from 'node:fs/promises';
import { TEMP_DIR } from '../src/constants/paths';
import { dataBase } from '../src/backend/singletons';
import type { Application } from './Application';
import { sendToPage } from './Application';

/** Quits, or asks the user first when work is under way. */
export async function quitApp(app: Application, forceQuit = false): Promise<void> {
  if (app.isQuitting) return;
  if (app.isBusy.isBusy && !forceQuit) {
    sendToPage(app, 'quitQuestion', true);
    return;
  }
  app.isQuitting = true;
  try {
    dataBase.clearAllMailAccountsErrorCount();
  } catch (error) {
    console.error(error);
  }
  const answered = app.pendingAPIOperations.answerClosed();
  await app.shell.setTray(undefined);
  await app.mainWindow?.hide();
  await Promise.all([answered, app.backendDriver.stop(), app.mailerDriver.stop()]);
  await app.shell.quit();
  await rm(TEMP_DIR, { recursive: true, force: true }).catch((error: unknown) =>
    console.error('deleteTmpDir error: ', error),
  );
  process.exit(0);
}
