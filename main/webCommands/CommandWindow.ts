import type { ShellWindow } from '../../platform/shell';
import type { ApiCalls } from '../../src/types/messages';

type Place = Pick<ApiCalls, 'isWindowMinimized' | 'isWindowVisible'>;
type Window = Pick<ShellWindow, 'show' | 'minimize' | 'putAway' | 'state'>;

/**
 * Commands of web services bring the window up for their questions. After the last of those that run at the same time it
 * is put back to where it was before the first, unless one of them has left something in it for the user to see.
 */
export class CommandWindow {
  private running = 0;
  /** Commands that have not asked to put the window back: they still run, have failed or opened a screen. */
  private open = 0;
  private before: Promise<Place> = Promise.resolve({});
  timesClosed = 0;
  timesBroughtUp = 0;
  private isClosed = false;

  constructor(private readonly window: () => Window | undefined) {}

  /** The command that the program was started with finds no window, and leaves none. */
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

  /** A command has something for the user. */
  async bringUp(): Promise<void> {
    this.timesBroughtUp++;
    this.isClosed = false;
    await this.window()?.show();
  }

  /** A command has ended well and needs the window no more. */
  putBack(place: Place = {}): void {
    if (this.running > 0) this.open--;
    else void this.restore(place);
  }

  /** The user works in the window: no command takes it away. */
  keep(): void {
    this.before = Promise.resolve({ isWindowVisible: true });
  }

  async show(): Promise<void> {
    this.keep();
    this.isClosed = false;
    await this.window()?.show();
  }

  /** Whoever has closed it has to know something. Else it stays where it is. */
  async showClosed(): Promise<void> {
    const state = await this.window()?.state();
    // Where no tray could bring it back, closing has only minimized it.
    if (state && (!state.isVisible || (state.isMinimized && this.isClosed))) await this.show();
  }

  /** The user has closed the window: no command that runs now brings it back. */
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
