import type { DesktopShell, ShellWindow } from '../../platform/shell';
import { bridgeScript } from './bridge';
import { toMain, toPage } from './messageNames';

/** The first thing to be seen: it needs nothing of what is still being loaded, and its questions wait for that. */
export const openPreloader = (shell: DesktopShell): ShellWindow =>
  shell.openWindow({
    page: 'preloader.html',
    width: 480,
    height: 550,
    isResizable: false,
    isFrameless: true,
    messages: { toMain, toPage },
    script: bridgeScript,
  });
