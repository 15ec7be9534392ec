import type { DesktopShell, Dialog } from '../types';

/** What the system itself offers beside the windows. */
export interface SystemServices extends Pick<
  DesktopShell,
  'setTray' | 'isTrayShown' | 'notify' | 'openPath' | 'revealPath' | 'openLink' | 'registerUrlScheme'
> {
  /** Undefined when cancelled. */
  askForPaths(dialog: Dialog): Promise<readonly string[] | undefined>;
  close(): void;
}
