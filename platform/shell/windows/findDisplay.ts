/*
 * Picks where the browser draws and which `WindowSystem` controls its windows there: Windows and
 * macOS are settled by platform alone, other systems by their environment variables.
 */
import type { BrowserSettings } from '../browser/BrowserProcess';
import { framedWindows } from './framedWindows';
import type { WindowSystem } from './nativeWindow';
import { headlessWindows } from './headlessWindows';
import { connectX11 } from './x11/connectX11';

/** Chooses the display for the browser's windows, and the code that controls them there. */
export async function findDisplay(): Promise<{ display: BrowserSettings['display']; windows: WindowSystem }> {
  if (process.platform === 'win32' || process.platform === 'darwin') {
    return { display: 'system', windows: framedWindows };
  }
  const { DISPLAY, WAYLAND_DISPLAY } = process.env;
  // X11 comes first, so a session that sets both variables uses Wayland only if the X11 connection
  // fails.
  if (DISPLAY) {
    try {
      return { display: 'x11', windows: await connectX11(DISPLAY) };
    } catch (error) {
      console.error(`display ${DISPLAY} cannot be used:`, error);
    }
  }
  if (WAYLAND_DISPLAY) return { display: 'wayland', windows: framedWindows };
  return { display: 'headless', windows: headlessWindows };
}

/** Whether this process can show windows. */
export async function hasScreen(): Promise<boolean> {
  const { display, windows } = await findDisplay();
  // The display was looked up only for this answer, so its window system is released at once.
  windows.close();
  return display !== 'headless';
}
