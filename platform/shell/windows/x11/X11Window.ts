import { setTimeout as wait } from 'node:timers/promises';
import x11, { type Area } from 'x11';
import type { Grip } from '../../pages/pageProtocol';
import type { WindowState } from '../../types';
import type { NativeWindow, WindowShape } from '../nativeWindow';
import { promisifyRequest, type Desktop, nextEvent, readNumbers } from './desktop';
import { isInView, workArea } from './workArea';

const WINDOW_MANAGER_LIMIT_MS = 3000;
const POINTER_GAP_MS = 8;
const DRAG_THRESHOLD = 6;
const FIRST_BUTTON = 0x100;

// ICCCM 4.1.2.3, WM_SIZE_HINTS.flags; 4.1.2.4, WM_HINTS.flags and initial_state.
const US_POSITION = 1;
const P_SIZE = 8;
const P_MIN_SIZE = 16;
const P_MAX_SIZE = 32;
const STATE_HINT = 2;
const NORMAL = 1;
const ICONIC = 3;
const VIEWABLE = 2;

const { eventMask } = x11;

type Size = Pick<Area, 'width' | 'height'>;

/** A browser's window that this program places, hides, moves and resizes itself. */
export class X11Window implements NativeWindow {
  readonly #desktop: Desktop;
  readonly #window: number;
  readonly #shape: WindowShape;
  readonly #scale: number;
  #isVisible = false;
  #wasMaximized = false;

  constructor(desktop: Desktop, window: number, shape: WindowShape, scale: number) {
    this.#desktop = desktop;
    this.#window = window;
    this.#shape = shape;
    this.#scale = scale;
  }

  /**
   * Prepares a new window for `show`. `expectWindow` has taken the window from the window manager to hide it. Here the window
   * manager gets it back, still hidden, but with the right frame and position.
   */
  async takeOver(): Promise<this> {
    const { x, atoms } = this.#desktop;
    const window = this.#window;
    this.#withdraw();
    x.ChangeWindowAttributes(window, { overrideRedirect: false });
    if (this.#shape.isFrameless) {
      // The property's type must have the same name as the property, or else window managers ignore it.
      // The flag 2 makes the third value count: 0 for no decorations.
      x.ChangeProperty(0, window, atoms._MOTIF_WM_HINTS, atoms._MOTIF_WM_HINTS, 32, [2, 0, 0, 0, 0]);
    }
    await this.#center({
      width: this.#pixels(this.#shape.width),
      height: this.#pixels(this.#shape.height),
    });
    return this;
  }

  /**
   * Centers the window if a part of it is off the screen, for example because a monitor was removed. With
   * `mayStandAside`, only the middle of its top edge must be visible.
   */
  async #comeIntoView(mayStandAside = false): Promise<void> {
    const area = await this.#area();
    const grip = { x: area.x + (area.width >> 1), y: area.y, width: 1, height: 1 };
    if (!(await isInView(this.#desktop, mayStandAside ? grip : area))) await this.#center(area);
  }

  async #center(size: Size): Promise<void> {
    const area = await workArea(this.#desktop);
    const width = Math.min(size.width, area.width);
    const height = Math.min(size.height, area.height);
    this.#desktop.x.ConfigureWindow(this.#window, {
      x: area.x + Math.round((area.width - width) / 2),
      y: area.y + Math.round((area.height - height) / 2),
      width,
      height,
    });
  }

  async show(): Promise<void> {
    const { x, root, atoms } = this.#desktop;
    const window = this.#window;
    const { isVisible, isMinimized, isMaximized } = await this.state();
    if (isMinimized) await this.#setSizeHints();
    // The window manager places maximized windows itself. A visible window may stay partly off the screen,
    // because the user may have moved it there on purpose.
    if (!isVisible || !isMaximized) await this.#comeIntoView(isVisible && !isMinimized);
    if (!this.#isVisible) {
      const shown = nextEvent(
        x,
        (event) => event.name === 'MapNotify' && event.wid === window,
        WINDOW_MANAGER_LIMIT_MS,
      );
      await this.#enter(NORMAL);
      await shown;
      // The window manager may put the window into a frame that appears a moment later. Waits until the user can see the window.
      for (let tries = 0; tries < 50 && !(await this.#isViewable()); tries++) await wait(5);
      // Sets the state again: a window manager that was still hiding the window has missed it in `#enter`.
      if (this.#wasMaximized) this.#changeMaximized('add');
    }
    // 2 means that the request comes from a taskbar. Window managers may ignore the requests of programs.
    x.SendClientMessage(root, window, atoms._NET_ACTIVE_WINDOW, 32, [2, 0, 0]);
  }

  /** Shows the hidden window, or only its entry in the taskbar (ICONIC). */
  async #enter(state: typeof NORMAL | typeof ICONIC): Promise<void> {
    const { x, atoms } = this.#desktop;
    const window = this.#window;
    this.#isVisible = true;
    await this.#setSizeHints();
    const { WM_HINTS = 0, ATOM = 0 } = x.atoms;
    const [flags = 0, input = 1, , ...more] = await readNumbers(this.#desktop, window, WM_HINTS);
    x.ChangeProperty(0, window, WM_HINTS, WM_HINTS, 32, [flags | STATE_HINT, input, state, ...more]);
    // The property holds the time of the last key press. That is long ago, so the window manager would not focus the window.
    x.DeleteProperty(window, atoms._NET_WM_USER_TIME);
    const states = [
      ...(this.#wasMaximized ? [atoms._NET_WM_STATE_MAXIMIZED_HORZ, atoms._NET_WM_STATE_MAXIMIZED_VERT] : []),
      // Some window managers read this state, others the state in WM_HINTS.
      ...(state === ICONIC ? [atoms._NET_WM_STATE_HIDDEN] : []),
    ];
    x.ChangeProperty(0, window, atoms._NET_WM_STATE, ATOM, 32, states);
    x.MapWindow(window);
  }

  async hide(): Promise<void> {
    if (!this.#isVisible) return;
    this.#isVisible = false;
    const [{ isMaximized }, area] = await Promise.all([this.#readState(), this.#area()]);
    this.#wasMaximized = isMaximized;
    this.#withdraw();
    if (!isMaximized) this.#desktop.x.ConfigureWindow(this.#window, { x: area.x, y: area.y });
  }

  async minimize(): Promise<void> {
    if (!this.#isVisible) return this.#enter(ICONIC);
    const { x, root, atoms } = this.#desktop;
    x.SendClientMessage(root, this.#window, atoms.WM_CHANGE_STATE, 32, [ICONIC]);
  }

  async toggleMaximize(): Promise<void> {
    // Adapts the minimum size to the current screen. Window managers do not maximize a window whose
    // minimum size exceeds the screen.
    await this.#setSizeHints();
    const maximized = (await this.#readState()).isMaximized && (await this.#area());
    this.#changeMaximized('toggle');
    if (!maximized) return;
    for (let tries = 0; tries < 20 && (await this.#area()).width === maximized.width; tries++) {
      await wait(POINTER_GAP_MS);
    }
    // The browser restores the old position, even if there is no monitor at this position any more.
    await this.#comeIntoView();
  }

  async state(): Promise<WindowState> {
    if (!this.#isVisible) {
      return { isVisible: false, isMinimized: false, isMaximized: this.#wasMaximized };
    }
    return { isVisible: true, ...(await this.#readState()) };
  }

  async follow(grip: Grip): Promise<void> {
    const { x, root } = this.#desktop;
    const readPointer = () =>
      promisifyRequest<{ rootX: number; rootY: number; keyMask: number }>((answer) =>
        x.QueryPointer(root, answer),
      );
    const from = await readPointer();
    const least = await this.#leastSize();
    let start: Area = await this.#area();
    let isMoving = false;
    for (let pointer = from; pointer.keyMask & FIRST_BUTTON; pointer = await readPointer()) {
      const moved = { x: pointer.rootX - from.rootX, y: pointer.rootY - from.rootY };
      if (!isMoving && Math.hypot(moved.x, moved.y) >= DRAG_THRESHOLD) {
        isMoving = true;
        if ((await this.#readState()).isMaximized) {
          if (grip !== 'move') return;
          start = await this.#restoreUnder(from, start);
        }
      }
      if (isMoving) x.ConfigureWindow(this.#window, this.#follows(grip, start, moved, least));
      await wait(POINTER_GAP_MS);
    }
  }

  /** The minimum size in screen pixels, limited to the size of the screen. */
  async #leastSize(): Promise<Size> {
    const { minWidth = 100, minHeight = 100 } = this.#shape;
    const area = await workArea(this.#desktop);
    return {
      width: Math.min(this.#pixels(minWidth), area.width),
      height: Math.min(this.#pixels(minHeight), area.height),
    };
  }

  #follows(grip: Grip, start: Area, moved: { x: number; y: number }, least: Size): Partial<Area> {
    if (grip === 'move') return { x: start.x + moved.x, y: start.y + moved.y };
    const place: { x?: number; y?: number; width?: number; height?: number } = {};
    if (/[ew]/.test(grip)) {
      const change = grip.includes('w') ? -moved.x : moved.x;
      place.width = Math.max(least.width, start.width + change);
      if (grip.includes('w')) place.x = start.x + start.width - place.width;
    }
    if (/[ns]/.test(grip)) {
      const change = grip.includes('n') ? -moved.y : moved.y;
      place.height = Math.max(least.height, start.height + change);
      if (grip.includes('n')) place.y = start.y + start.height - place.height;
    }
    return place;
  }

  /** Gives a maximized window its old size when the user drags it. The pointer stays on its title bar. */
  async #restoreUnder(pointer: { rootX: number; rootY: number }, maximized: Area): Promise<Area> {
    await this.toggleMaximize();
    const area = await this.#area();
    const share = (pointer.rootX - maximized.x) / maximized.width;
    return { ...area, x: Math.round(pointer.rootX - area.width * share), y: maximized.y };
  }

  async #readState(): Promise<{ isMinimized: boolean; isMaximized: boolean }> {
    const { atoms } = this.#desktop;
    const states = await readNumbers(this.#desktop, this.#window, atoms._NET_WM_STATE);
    return {
      isMinimized: states.includes(atoms._NET_WM_STATE_HIDDEN),
      isMaximized:
        states.includes(atoms._NET_WM_STATE_MAXIMIZED_HORZ) &&
        states.includes(atoms._NET_WM_STATE_MAXIMIZED_VERT),
    };
  }

  /** The position includes the window manager's frame, the size does not: `ConfigureWindow` expects both like this. */
  async #area(): Promise<Area> {
    const { x, root, atoms } = this.#desktop;
    const [size, corner, [left = 0, , top = 0]] = await Promise.all([
      promisifyRequest<{ width: number; height: number }>((answer) => x.GetGeometry(this.#window, answer)),
      promisifyRequest<{ destX: number; destY: number }>((answer) =>
        x.TranslateCoordinates(this.#window, root, 0, 0, answer),
      ),
      readNumbers(this.#desktop, this.#window, atoms._NET_FRAME_EXTENTS),
    ]);
    return { x: corner.destX - left, y: corner.destY - top, width: size.width, height: size.height };
  }

  #changeMaximized(how: 'add' | 'toggle'): void {
    const { x, root, atoms } = this.#desktop;
    const both = [atoms._NET_WM_STATE_MAXIMIZED_HORZ, atoms._NET_WM_STATE_MAXIMIZED_VERT];
    // The last 1 means that the request comes from a program, not from a taskbar.
    x.SendClientMessage(root, this.#window, atoms._NET_WM_STATE, 32, [how === 'add' ? 1 : 2, ...both, 1]);
  }

  async #isViewable(): Promise<boolean> {
    const { x } = this.#desktop;
    const { mapState } = await promisifyRequest<{ mapState: number }>((answer) =>
      x.GetWindowAttributes(this.#window, answer),
    );
    return mapState === VIEWABLE;
  }

  async #setSizeHints(): Promise<void> {
    const { x } = this.#desktop;
    const { isResizable } = this.#shape;
    const size = [this.#pixels(this.#shape.width), this.#pixels(this.#shape.height)];
    const { width, height } = await this.#leastSize();
    const least = isResizable ? [width, height] : size;
    const most = isResizable ? [0, 0] : size;
    const flags = US_POSITION | P_SIZE | P_MIN_SIZE | (isResizable ? 0 : P_MAX_SIZE);
    const hints = [flags, 0, 0, 0, 0, ...least, ...most];
    const { WM_NORMAL_HINTS: name = 0, WM_SIZE_HINTS: type = 0 } = x.atoms;
    x.ChangeProperty(0, this.#window, name, type, 32, [...hints, ...new Array<number>(9).fill(0)]);
  }

  /** ICCCM 4.1.4: to hide a window, a program must also send this event to the window manager. */
  #withdraw(): void {
    const { x, root } = this.#desktop;
    x.UnmapWindow(this.#window);
    x.SendEvent(root, false, eventMask.SubstructureRedirect | eventMask.SubstructureNotify, {
      name: 'UnmapNotify',
      event: root,
      wid: this.#window,
      fromConfigure: false,
    });
  }

  #pixels(points: number): number {
    return Math.round(points * this.#scale);
  }
}
