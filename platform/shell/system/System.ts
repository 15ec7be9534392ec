import type { ShellOptions } from '../types';
import type { HelperProgram } from './HelperProcess';

/** What is done differently on each system. */
export interface System {
  readonly helper: HelperProgram;
  /** With the program that the system has for it. */
  open(pathOrUrl: string): Promise<void>;
  /** Undefined where the helper does it. */
  readonly reveal?: (path: string) => Promise<void>;
  registerUrlScheme(scheme: string, command: readonly string[], app: AppNames): Promise<void>;
}

export type AppNames = Pick<ShellOptions, 'appId' | 'appName' | 'icon'>;
