import type { Application } from '../Application';

/**
 * Called when the user closes the window, which only hides or minimizes it. Cancels the commands of web services that still need
 * the user, because they can no longer answer questions.
 */
export function handleWindowClose({ commandWindow, pendingAPIOperations, router }: Application): void {
  commandWindow.close();
  if (!pendingAPIOperations.isEmpty)
    void router.callBackendApiFromMain('callOffOrders', { isEnding: false }, true);
}
