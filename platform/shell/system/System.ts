import type { ShellOptions } from '../types';
import type { HelperProgram } from './HelperProcess';

/** What differs between the operating systems. */
export interface System {
  readonly helper: HelperProgram;
  /** Opens a file or link with the system's program for it. */
  open(pathOrUrl: string): Promise<void>;
  /** Shows a file in the file manager. Undefined if the helper does that. */
  readonly reveal?: (path: string) => Promise<void>;
  registerUrlScheme(scheme: string, command: readonly string[], app: AppNames): Promise<void>;
}

export type AppNames = Pick<ShellOptions, 'appId' | 'appName' | 'icon'>;
