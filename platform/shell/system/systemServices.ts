import type { Dialog, Notice, Tray } from '../types';

/** What the system itself offers beside the windows. */
export interface SystemServices {
  /** Undefined when cancelled. */
  askForPaths(dialog: Dialog): Promise<readonly string[] | undefined>;
  setTray(tray: Tray | undefined): Promise<void>;
  isTrayShown(): Promise<boolean>;
  notify(notice: Notice): Promise<void>;
  openPath(path: string): Promise<void>;
  revealPath(path: string): Promise<void>;
  openLink(url: string): Promise<void>;
  registerUrlScheme(scheme: string, command: readonly string[]): Promise<void>;
  close(): void;
}
