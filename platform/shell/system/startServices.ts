import type { ShellOptions } from '../types';
import type { SystemServices } from './systemServices';

export function startServices(_options: ShellOptions, _isHeadless: boolean): SystemServices {
  const none = () => Promise.resolve();
  return {
    askForPaths: () => Promise.resolve(undefined),
    setTray: none,
    isTrayShown: () => Promise.resolve(false),
    notify: none,
    openPath: none,
    revealPath: none,
    openLink: none,
    registerUrlScheme: none,
    close() {},
  };
}
