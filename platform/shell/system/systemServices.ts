import type { DesktopShell, Dialog } from '../types';

/** What the system itself offers beside the windows. */
export interface SystemServices extends Pick<
  DesktopShell,
  'setTray' | 'notify' | 'openPath' | 'revealPath' | 'openLink' | 'registerUrlScheme'
> {
  /** Whether the system shows the tray icon. */
  isTrayShown(): Promise<boolean>;
  /** Undefined when cancelled. */
  askForPaths(dialog: Dialog): Promise<readonly string[] | undefined>;
  close(): void;
}
