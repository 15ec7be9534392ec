import type { Application } from '../Application';

/** The user closes the window, which stays in the tray: nobody answers any more what web services have ordered. */
export function leaveWindow({ commandWindow, pendingAPIOperations, router }: Application): void {
  commandWindow.close();
  if (!pendingAPIOperations.isEmpty)
    void router.callBackendApiFromMain('callOffOrders', { isEnding: false }, true);
}
