import type { Grip, PageScreen } from '../pages/pageProtocol';
import type { WindowOptions, WindowState } from '../types';

export interface WindowShape extends Pick<WindowOptions, 'width' | 'height' | 'minWidth' | 'minHeight'> {
  readonly isResizable: boolean;
  readonly isFrameless: boolean;
  /** Nobody has asked to see it yet. */
  readonly isHidden: boolean;
}

/** The system's window around a page. It is unseen until the first `show`. */
export interface NativeWindow {
  show(): Promise<void>;
  hide(): Promise<void>;
  minimize(): Promise<void>;
  toggleMaximize(): Promise<void>;
  state(): Promise<WindowState>;
  /** Moves or resizes the window with the pointer until the button is let go. */
  follow(grip: Grip): Promise<void>;
}

/** A window that the browser has been asked for and that is about to appear. */
export interface ExpectedWindow {
  /** Settles when a further window is no longer taken for this one. */
  readonly found: Promise<unknown>;
  arrived(screen: PageScreen): Promise<NativeWindow>;
  /** The browser did not open it after all. */
  forget(): void;
}

export interface WindowSystem {
  /** Whether windows can go without the system's title bar. */
  readonly canDropFrames: boolean;
  /** Called before the browser opens a window, and not again until that one is found. */
  expect(shape: WindowShape, owner: BrowserWindowOf): ExpectedWindow;
  close(): void;
}

/** What a window system may need of the browser that shows the page. */
export interface BrowserWindowOf {
  readonly pid: number;
  setState(state: 'normal' | 'minimized' | 'maximized'): Promise<void>;
  setSize(width: number, height: number): Promise<void>;
  getState(): Promise<'normal' | 'minimized' | 'maximized' | 'fullscreen'>;
}
