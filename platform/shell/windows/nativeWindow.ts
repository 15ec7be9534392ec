import type { Grip, PageScreen } from '../pages/pageProtocol';
import type { WindowOptions, WindowState } from '../types';

export interface WindowShape extends Pick<WindowOptions, 'width' | 'height' | 'minWidth' | 'minHeight'> {
  readonly isResizable: boolean;
  readonly isFrameless: boolean;
  /** The window starts hidden. */
  readonly isHidden: boolean;
}

/** The system's window around a page. Except with `framedWindows`, it is hidden until the first `show`. */
export interface NativeWindow {
  show(): Promise<void>;
  hide(): Promise<void>;
  minimize(): Promise<void>;
  toggleMaximize(): Promise<void>;
  state(): Promise<WindowState>;
  /** Moves or resizes the window with the pointer until the button is let go. */
  follow(grip: Grip): Promise<void>;
}

/** A window that the browser is about to open. */
export interface ExpectedWindow {
  /** Settles when another window may be opened without being mistaken for this one. */
  readonly found: Promise<unknown>;
  arrived(screen: PageScreen): Promise<NativeWindow>;
  /** Called if the browser has not opened the window. */
  forget(): void;
}

export interface WindowSystem {
  /** Whether windows can be shown without the system's title bar. */
  readonly canDropFrames: boolean;
  /** Called before the browser opens a window. The next call must wait until that window is `found`. */
  expect(shape: WindowShape, owner: BrowserWindowControl): ExpectedWindow;
  close(): void;
}

/** Functions of the browser that a `WindowSystem` needs to control a window. */
export interface BrowserWindowControl {
  readonly pid: number;
  setState(state: 'normal' | 'minimized' | 'maximized'): Promise<void>;
  setSize(width: number, height: number): Promise<void>;
  getState(): Promise<'normal' | 'minimized' | 'maximized' | 'fullscreen'>;
}
