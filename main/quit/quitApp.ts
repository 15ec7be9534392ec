import { closeDataFolder } from '../../src/backend/dataFolder';
import { forceExit } from '../../src/backend/forceExit';
import { removeTempDir } from '../../src/backend/files';
import { waitAtMost } from '../../src/backend/concurrency';
import type { Application } from '../Application';
import { sendToPage } from '../Application';

const CANCEL_TIMEOUT_MS = 6000;
/**
 * Maximum time for the page to save letters, long enough for a busy worker. Must be shorter than the time that a second start
 * waits for this process to end.
 */
const PAGE_TIMEOUT_MS = 30_000;
/** Maximum time for each cleanup step, because an unreachable network drive may block it. */
const CLEANUP_TIMEOUT_MS = 3000;

/**
 * Quits the program, unless a letter cannot be saved. Without `forceQuit`, first asks the user if operations are running or forms
 * have unsaved changes.
 */
export async function quitApp(app: Application, forceQuit = false): Promise<void> {
  if (app.isQuitting) return;
  if (!app.isBusy.isEmpty && !forceQuit) {
    sendToPage(app, 'quitQuestion', true);
    void app.isBusy.whenEmpty().then(() => sendToPage(app, 'workIsOver', true));
    return;
  }
  if (app.hasChanges && !forceQuit && !app.mustEnd) {
    // The page sets this again when it asks the user. If the page hangs, the value stays false, and the next attempt quits.
    app.hasChanges = false;
    sendToPage(app, 'changesQuestion', true);
    return;
  }
  app.isQuitting = true;
  // From now on, later starts wait until this process has ended, and then run by themselves.
  app.instance.beginQuitting();
  // From now on, calls fail at once while a worker is restarting, instead of waiting for it. With `mustEnd` they still wait,
  // because this is the last chance to save letters.
  if (!app.mustEnd) app.router.beginQuitting();
  // Not awaited, because the window may hang.
  void app.mainWindow?.hide().catch(() => {});
  if (!(await finishPage(app)) && !app.mustEnd) {
    app.isQuitting = false;
    app.instance.stay();
    app.router.stay();
    await app.commandWindow.show();
    return;
  }
  app.pendingAPIOperations.giveUp(app.starts.end());
  await callOffOrders(app);
  await cleanUp(app);
  forceExit();
}

/**
 * Stops the workers, waits for the last answers to web services, closes the windows and the data folder, and deletes temporary
 * files. Call it after letters are saved.
 */
async function cleanUp(app: Application): Promise<void> {
  void app.shell.setTray(undefined).catch(() => {});
  await Promise.allSettled([app.backendDriver.stop(), app.mailerDriver.stop()]);
  await waitAtMost(CLEANUP_TIMEOUT_MS, app.pendingAPIOperations.allAnswered());
  await waitAtMost(CLEANUP_TIMEOUT_MS, app.shell.quit());
  await waitAtMost(CLEANUP_TIMEOUT_MS, removeTempDir()).catch((error: unknown) =>
    console.error('deleteTmpDir error: ', error),
  );
  try {
    closeDataFolder();
  } catch (error) {
    console.error(error);
  }
}

/**
 * Lets the page save the letters being written. Returns false if that failed, which the page shows to the user. Returns true if
 * the page hangs, has crashed or is not loaded yet.
 */
async function finishPage(app: Application): Promise<boolean> {
  if (!app.mainWindow || !app.starts.isListening) return true;
  const done = new Promise<boolean>((resolve) => (app.onPageDone = resolve));
  sendToPage(app, 'programEnds', true);
  return (await waitAtMost(PAGE_TIMEOUT_MS, done)) ?? true;
}

/**
 * Lets the worker cancel the commands of web services, because it knows which services have their answer already. A worker that
 * hangs is killed later, and `PendingOperations` then answers for it.
 */
async function callOffOrders({ pendingAPIOperations, router }: Application): Promise<void> {
  if (pendingAPIOperations.isEmpty) return;
  await waitAtMost(CANCEL_TIMEOUT_MS, router.callBackendApiFromMain('callOffOrders', { isEnding: true }));
}
