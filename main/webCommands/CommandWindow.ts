import type { ShellWindow } from '../../platform/shell';
import type { ApiCalls } from '../../src/types/messages';

type Place = Pick<ApiCalls, 'isWindowMinimized' | 'isWindowVisible'>;
type Window = Pick<ShellWindow, 'show' | 'minimize' | 'putAway' | 'state'>;

/**
 * Shows the main window when commands of web services need it. When the last running command ends, the window returns to its
 * state before the first one, unless a command has left something for the user to see.
 */
export class CommandWindow {
  private running = 0;
  /** Number of commands that have not called `putBack`, because they are still running, have failed, or have opened a screen. */
  private open = 0;
  private before: Promise<Place> = Promise.resolve({});
  timesClosed = 0;
  timesBroughtUp = 0;
  private isClosed = false;

  constructor(private readonly window: () => Window | undefined) {}

  /** With `isFirstStart`, the command has started the program. There was no visible window before, so it is hidden afterwards. */
  async run(isFirstStart: boolean, command: (before: Place) => Promise<void>): Promise<void> {
    if (this.running === 0) {
      this.open = 0;
      this.before = isFirstStart ? Promise.resolve({}) : this.place();
    }
    this.running++;
    this.open++;
    try {
      await command(await this.before);
    } finally {
      this.running--;
      if (this.running === 0 && this.open === 0) await this.restore(await this.before);
    }
  }

  /** Shows the window, because a command has a question or result for the user. */
  async bringUp(): Promise<void> {
    this.timesBroughtUp++;
    this.isClosed = false;
    await this.window()?.show();
  }

  /**
   * Called when a command has succeeded and no longer needs the window. Restores the earlier state of the window after the last
   * command.
   */
  putBack(place: Place = {}): void {
    if (this.running > 0) this.open--;
    else void this.restore(place);
  }

  /** Called when the user works in the window, so that it stays open when commands end. */
  keep(): void {
    this.before = Promise.resolve({ isWindowVisible: true });
  }

  async show(): Promise<void> {
    this.keep();
    this.isClosed = false;
    await this.window()?.show();
  }

  /** Shows the window if the user has closed it. Otherwise it stays as it is. */
  async showClosed(): Promise<void> {
    const state = await this.window()?.state();
    // Without a tray icon, closing only minimizes the window.
    if (state && (!state.isVisible || (state.isMinimized && this.isClosed))) await this.show();
  }

  /** Called when the user closes the window, so that it stays closed when running commands end. */
  close(): void {
    this.timesClosed++;
    this.isClosed = true;
    this.before = Promise.resolve({ isWindowVisible: false });
  }

  private async place(): Promise<Place> {
    const state = await this.window()?.state();
    return { isWindowMinimized: state?.isMinimized ?? false, isWindowVisible: state?.isVisible ?? false };
  }

  private async restore({ isWindowMinimized, isWindowVisible }: Place): Promise<void> {
    if (!isWindowVisible) await this.window()?.putAway();
    else if (isWindowMinimized) await this.window()?.minimize();
  }
}
