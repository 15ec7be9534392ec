/** `window.quorvex`, the only way for a page to exchange messages with the main process. */
export interface WindowBridge {
  /** Messages with a name that the main process does not allow are dropped. */
  sendToMain(name: string, data?: unknown): void;
  getFromMain(name: string, callback: (data: unknown) => void): void;
  removeAllListeners(name: string): void;
  listenerCount(name: string): number;
  /** Absolute path of a dropped or chosen file; empty if the file is not on disk. */
  filePath(file: File): Promise<string>;
  /** False if the operating system draws the title bar with its buttons. */
  readonly isFrameless: boolean;
}

declare global {
  interface Window {
    readonly quorvex: WindowBridge;
  }
}
