import { findBrowser } from './browser/findBrowser';
import { Shell } from './Shell';
import { startServices } from './system/startServices';
import type { DesktopShell, ShellOptions } from './types';
import { findDisplay } from './windows/findDisplay';

/** Starts the browser and connects to the desktop. Resolves when windows can be opened. */
export async function startShell(options: ShellOptions): Promise<DesktopShell> {
  const program = findBrowser(options.testing?.browsers);
  const { display, windows } = await findDisplay();
  const services = startServices(options, display === 'headless');
  const shell = new Shell({ options, program, display, windows, services });
  await shell.start();
  return shell;
}
