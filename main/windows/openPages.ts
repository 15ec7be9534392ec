import type { DesktopShell, ShellWindow } from '../../platform/shell';
import { bridgeScript } from './bridge';
import { toMain, toPage } from './messageNames';

const MAIN_SIZE = { width: 1280, height: 800 };

export interface Windows {
  readonly preloader: ShellWindow;
  /** Hidden until the preloader closes. */
  readonly main: ShellWindow;
}

/**
 * Opens both windows while the rest of the program is still loading, to save time. Requests of the pages wait until it is loaded.
 */
export const openPages = (shell: DesktopShell): Windows => ({
  preloader: shell.openWindow({
    page: 'preloader.html',
    width: 480,
    height: 550,
    isResizable: false,
    isFrameless: true,
    messages: { toMain, toPage },
    script: bridgeScript,
  }),
  main: shell.openWindow({
    page: 'index.html',
    ...MAIN_SIZE,
    minWidth: MAIN_SIZE.width,
    minHeight: MAIN_SIZE.height,
    isFrameless: true,
    isHidden: true,
    hidesOnClose: true,
    messages: { toMain, toPage },
    script: bridgeScript,
  }),
});
