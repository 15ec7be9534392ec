/** What every page finds as `window.quorvex`: named messages to and from the main process, nothing else. */
export interface WindowBridge {
  /** A name that is not allowed is dropped. */
  sendToMain(name: string, data?: unknown): void;
  getFromMain(name: string, callback: (data: unknown) => void): void;
  removeAllListeners(name: string): void;
  listenerCount(name: string): number;
  /** The real path of a dropped or chosen file; empty when it is not on disk. */
  filePath(file: File): Promise<string>;
  /** False where the system draws the title bar with its buttons. */
  readonly isFrameless: boolean;
}

declare global {
  interface Window {
    readonly quorvex: WindowBridge;
  }
}
