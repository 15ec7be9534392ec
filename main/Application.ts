import type { DesktopShell, Instance, ShellWindow } from '../platform/shell';
import type { BackendDriver } from '../src/backend/backendDriver/BackendDriver';
import type { WorkerRouter } from '../src/backend/backendDriver/WorkerRouter';
import type { PageChannels } from '../src/types/messages';
import type { BusyStack } from './quit/BusyStack';
import type { CommandWindow } from './webCommands/CommandWindow';
import type { PendingOperations } from './webCommands/PendingOperations';
import type { StartQueue } from './launch/StartQueue';

/** State and services of the main process, passed to all its functions that need them. */
export interface Application {
  readonly shell: DesktopShell;
  readonly instance: Instance;
  readonly router: WorkerRouter;
  readonly backendDriver: BackendDriver;
  readonly mailerDriver: BackendDriver;
  readonly isBusy: BusyStack;
  readonly pendingAPIOperations: PendingOperations;
  readonly starts: StartQueue;
  readonly commandWindow: CommandWindow;
  mainWindow?: ShellWindow;
  preloader?: ShellWindow;
  /** Whether commands of local programs run without asking the user. Sent to the worker with each command. */
  areAllLocalAPICallsAllowed: boolean;
  /** Whether a form in the window has unsaved changes. */
  hasChanges?: boolean;
  /**
   * Called before the program quits, when the page has tried to save the letters being written, or when the page is lost.
   * `isAllKept` is false if a letter could not be saved.
   */
  onPageDone?: (isAllKept: boolean) => void;
  /** True while the program quits. Reset if a letter cannot be saved, because the program then stays open. */
  isQuitting: boolean;
  /** The program must quit without asking the user, for example at system shutdown. Letters that cannot be saved are lost. */
  mustEnd?: boolean;
}

/** Does nothing if there is no main window. */
export function sendToPage<K extends keyof PageChannels>(
  app: Application,
  name: K,
  data: PageChannels[K],
): void {
  app.mainWindow?.send(name, data);
}
