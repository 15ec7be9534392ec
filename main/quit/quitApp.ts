import { closeDataFolder } from '../../src/backend/dataFolder';
import { forceExit } from '../../src/backend/forceExit';
import { removeTempDir } from '../../src/backend/files';
import { waitAtMost } from '../../src/backend/concurrency';
import type { Application } from '../Application';
import { sendToPage } from '../Application';

const CALL_OFF_PATIENCE_MS = 6000;
/** A busy worker may take long to store a letter. A second start waits longer than that for this one's end. */
const PAGE_PATIENCE_MS = 30_000;
/** For each thing that may hang at the end, such as files on a silent network drive. Workers are killed by then. */
const END_PATIENCE_MS = 3000;

/** Quits, or asks the user first when work is under way. Stays when a letter cannot be stored, until it is asked again. */
export async function quitApp(app: Application, forceQuit = false): Promise<void> {
  if (app.isQuitting) return;
  if (!app.isBusy.isEmpty && !forceQuit) {
    sendToPage(app, 'quitQuestion', true);
    void app.isBusy.whenEmpty().then(() => sendToPage(app, 'workIsOver', true));
    return;
  }
  if (app.hasChanges && !forceQuit && !app.mustEnd) {
    // The page says so again when it asks. One that hangs does not, and the next try ends the program.
    app.hasChanges = false;
    sendToPage(app, 'changesQuestion', true);
    return;
  }
  app.isQuitting = true;
  // From now on a second start waits for the end of this one, and then runs by itself.
  app.instance.beginQuitting();
  // Unless nobody is asked any more: then a late start of the worker is the last chance of what is to be stored.
  if (!app.mustEnd) app.router.beginQuitting();
  // Gone from the screen at once. A window that hangs does not hold the rest up.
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
  await endRest(app);
  forceExit();
}

/** What the user has written is stored by now, and web services have their answers. */
async function endRest(app: Application): Promise<void> {
  void app.shell.setTray(undefined).catch(() => {});
  await Promise.allSettled([app.backendDriver.stop(), app.mailerDriver.stop()]);
  await waitAtMost(END_PATIENCE_MS, app.pendingAPIOperations.allAnswered());
  await waitAtMost(END_PATIENCE_MS, app.shell.quit());
  await waitAtMost(END_PATIENCE_MS, removeTempDir()).catch((error: unknown) =>
    console.error('deleteTmpDir error: ', error),
  );
  try {
    closeDataFolder();
  } catch (error) {
    console.error(error);
  }
}

/**
 * Lets the page keep what the user is writing; false when it could not, and tells why. Nobody waits for one that hangs, is
 * lost or has not begun yet.
 */
async function finishPage(app: Application): Promise<boolean> {
  if (!app.mainWindow || !app.starts.isListening) return true;
  const done = new Promise<boolean>((resolve) => (app.onPageDone = resolve));
  sendToPage(app, 'programEnds', true);
  return (await waitAtMost(PAGE_PATIENCE_MS, done)) ?? true;
}

/** The worker knows best what its web services have heard already. For one that hangs, the answers come after its end. */
async function callOffOrders({ pendingAPIOperations, router }: Application): Promise<void> {
  if (pendingAPIOperations.isEmpty) return;
  await waitAtMost(CALL_OFF_PATIENCE_MS, router.callBackendApiFromMain('callOffOrders', { isEnding: true }));
}
