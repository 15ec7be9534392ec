import type { DesktopShell, Instance, ShellWindow } from '../platform/shell';
import type { BackendDriver } from '../src/backend/backendDriver/BackendDriver';
import type { WorkerRouter } from '../src/backend/backendDriver/WorkerRouter';
import type { PageChannels } from '../src/types/messages';
import type { BusyStack } from './quit/BusyStack';
import type { CommandWindow } from './webCommands/CommandWindow';
import type { PendingOperations } from './webCommands/PendingOperations';
import type { StartQueue } from './launch/StartQueue';

/** What the main process holds while it runs; handed to everything that acts on it. */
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
  /** Local web-API calls run without asking the user; passed on with every one of them. */
  areAllLocalAPICallsAllowed: boolean;
  /** Some form in the window holds what is not saved. */
  hasChanges?: boolean;
  /** The page has been asked to keep the letters that are being written; takes whether it could. */
  onPageDone?: (isAllKept: boolean) => void;
  /** Set when quitting begins: from then on closing the window ends it. */
  isQuitting: boolean;
  /** Whoever ends the program does not wait for the user: what cannot be stored now is lost. */
  mustEnd?: boolean;
}

/** Dropped without a word when there is no main window. */
export function sendToPage<K extends keyof PageChannels>(
  app: Application,
  name: K,
  data: PageChannels[K],
): void {
  app.mainWindow?.send(name, data);
}
