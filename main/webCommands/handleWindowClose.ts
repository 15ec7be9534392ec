import type { Application } from '../Application';

/**
 * Called when the user closes the window while the program stays in the tray. Cancels the commands of web services, because the
 * user can no longer answer their questions.
 */
export function handleWindowClose({ commandWindow, pendingAPIOperations, router }: Application): void {
  commandWindow.close();
  if (!pendingAPIOperations.isEmpty)
    void router.callBackendApiFromMain('callOffOrders', { isEnding: false }, true);
}
