import { setTimeout as wait } from 'node:timers/promises';
import x11, { type XEvent } from 'x11';
import { deferred } from '../../deferred';
import { ShellError } from '../../ShellError';
import type { ExpectedWindow, WindowShape, WindowSystem } from '../nativeWindow';
import { type Desktop, nextEvent, openDesktop, readNumbers } from './desktop';
import { workArea } from './workArea';
import { X11Window } from './X11Window';

/** Far outside of every screen, so that the user does not see the browser's new window there. */
const OUTSIDE = -16_000;
const ARRIVAL_LIMIT_MS = 15_000;

const { eventMask } = x11;

/** The X11 desktop, Xwayland included. Rejects when the display cannot be reached. */
export async function connectX11(name: string): Promise<WindowSystem> {
  const desktop = await openDesktop(name);
  desktop.x.ChangeWindowAttributes(desktop.root, { eventMask: eventMask.SubstructureNotify });
  return {
    canDropFrames: true,
    expect: (shape, owner) => expectWindow(desktop, shape, owner.pid),
    close: () => desktop.x.terminate(),
  };
}

/**
 * Finds the window that the browser opens next, and hides it. The browser shows a new window about 50 ms after creating it, with
 * a frame and size of its own. In this time, the window is taken from the window manager and moved off the screen.
 */
function expectWindow(desktop: Desktop, shape: WindowShape, pid: number): ExpectedWindow {
  const { x, atoms } = desktop;
  const room = workArea(desktop).catch(() => desktop.screen);
  const found = deferred<number | undefined>();
  const mapped = new Set<number>();
  let isFound = false;
  const timer = setTimeout(() => stop(undefined), ARRIVAL_LIMIT_MS);
  const stop = (window: number | undefined): void => {
    isFound = true;
    clearTimeout(timer);
    found.resolve(window);
  };

  const inspect = async (window: number): Promise<void> => {
    const findOwner = async () => (await readNumbers(desktop, window, atoms._NET_WM_PID))[0];
    // On a busy machine, the browser sets the process id of a new window a little later.
    let owner = await findOwner();
    for (; owner === undefined && !isFound; owner = await findOwner()) await wait(2);
    if (owner !== pid || isFound) return;
    x.ChangeWindowAttributes(window, {
      overrideRedirect: true,
      eventMask: eventMask.StructureNotify,
    });
    const area = await room;
    // Sets the final size now. A page that is resized while hidden would first appear in its old size.
    const width = Math.min(Math.round(shape.width * desktop.scale), area.width);
    const height = Math.min(Math.round(shape.height * desktop.scale), area.height);
    x.ConfigureWindow(window, { x: OUTSIDE, y: 0, width, height });
    stop(window);
  };
  const listener = (event: XEvent): void => {
    if (event.name === 'MapNotify') mapped.add(event.wid);
    // The browser also makes tiny windows for its own purposes.
    if (isFound || event.name !== 'CreateNotify' || event.overrideRedirect || (event.width ?? 0) < 100)
      return;
    inspect(event.wid).catch(() => {});
  };
  x.on('event', listener);

  return {
    found: found.promise,
    async arrived({ scale }) {
      const window = await found.promise;
      if (window === undefined) throw new ShellError('failing', 'Браузер не открыл окно');
      if (!mapped.has(window)) {
        await nextEvent(x, (event) => event.name === 'MapNotify' && event.wid === window, 2000);
      }
      x.off('event', listener);
      desktop.scale = scale;
      return new X11Window(desktop, window, shape, scale).takeOver();
    },
    forget() {
      x.off('event', listener);
      stop(undefined);
    },
  };
}
