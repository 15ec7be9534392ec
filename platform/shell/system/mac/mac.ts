/*
 * Connects `System` to macOS: the `open` command handles files, links and revealing, while a
 * script in `osascript` shows dialogs and the tray.
 */
import { run } from '../run';
import type { System } from '../System';
import helper from './helper.js?raw';

export const mac: System = {
  helper: { program: 'osascript', args: ['-l', 'JavaScript', '-e', helper], hint: 'osascript is missing' },
  open: (what) => run('open', [what]),
  reveal: (path) => run('open', ['-R', path]),
  registerUrlScheme: () =>
    Promise.reject(new Error('on macOS the scheme is declared in the Info.plist of the application bundle')),
};
