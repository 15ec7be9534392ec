import { findBrowser } from './browser/findBrowser';
import { Shell } from './Shell';
import { startServices } from './system/startServices';
import type { DesktopShell, ShellOptions } from './types';
import { findDisplay } from './windows/findDisplay';

/** Opens the desktop for this program: the browser that shows its pages is running when this settles. */
export async function startShell(options: ShellOptions): Promise<DesktopShell> {
  const program = findBrowser(options.testing?.browsers);
  const { display, windows } = await findDisplay();
  const services = startServices(options, display === 'headless');
  const shell = new Shell({ options, program, display, windows, services });
  await shell.start();
  return shell;
}
