import { setTimeout } from 'node:timers/promises';
import { removeTempDir } from '../src/backend/files';
import { dataBase } from '../src/backend/singletons';
import type { Application } from './Application';
import { sendToPage } from './Application';

const CALL_OFF_PATIENCE_MS = 6000;
const PAGE_PATIENCE_MS = 3000;

/** Quits, or asks the user first when work is under way. */
export async function quitApp(app: Application, forceQuit = false): Promise<void> {
  if (app.isQuitting) return;
  if (!app.isBusy.isEmpty && !forceQuit) {
    sendToPage(app, 'quitQuestion', true);
    return;
  }
  app.isQuitting = true;
  // From now on a second start waits for the end of this one, and then runs by itself.
  app.instance.beginQuitting();
  try {
    dataBase.clearAllMailAccountsErrorCount();
  } catch (error) {
    console.error(error);
  }
  // Gone from the screen at once. A window that hangs does not hold the rest up.
  void Promise.allSettled([app.shell.setTray(undefined), app.mainWindow?.hide()]);
  await Promise.all([finishPage(app), callOffOrders(app)]);
  await Promise.allSettled([app.backendDriver.stop(), app.mailerDriver.stop()]);
  await app.pendingAPIOperations.allAnswered();
  await app.shell.quit();
  await removeTempDir().catch((error: unknown) => console.error('deleteTmpDir error: ', error));
  try {
    // Whoever is the last to close it takes its log away, in which deleted texts can still be read.
    dataBase.close();
  } catch (error) {
    console.error(error);
  }
  process.exit();
}

/** Lets the page keep what the user is writing. Nobody waits for one that hangs or has not begun yet. */
async function finishPage(app: Application): Promise<void> {
  if (!app.mainWindow || !app.starts.isListening) return;
  const done = new Promise<void>((resolve) => (app.onPageDone = resolve));
  sendToPage(app, 'programEnds', true);
  await Promise.race([done, setTimeout(PAGE_PATIENCE_MS)]);
}

/** The worker knows best what its web services have heard already. For one that hangs, the answers come after its end. */
async function callOffOrders({ pendingAPIOperations, router }: Application): Promise<void> {
  if (pendingAPIOperations.isEmpty) return;
  await Promise.race([
    router.callBackendApiFromMain('callOffOrders', { isEnding: true }),
    setTimeout(CALL_OFF_PATIENCE_MS),
  ]);
}
