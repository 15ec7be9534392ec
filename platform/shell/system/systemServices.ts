import type { DesktopShell, Dialog } from '../types';

/** The functions of the desktop besides windows. */
export interface SystemServices extends Pick<
  DesktopShell,
  'setTray' | 'notify' | 'openPath' | 'revealPath' | 'openLink' | 'registerUrlScheme'
> {
  isTrayShown(): Promise<boolean>;
  /** Returns an empty list if cancelled, and undefined without a display. */
  askForPaths(dialog: Dialog): Promise<readonly string[] | undefined>;
  close(): void;
}
