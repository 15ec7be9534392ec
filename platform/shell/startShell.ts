import type { DesktopShell, ShellOptions } from './types';

export function startShell(_options: ShellOptions): Promise<DesktopShell> {
  return Promise.reject(new Error('not there yet'));
}
