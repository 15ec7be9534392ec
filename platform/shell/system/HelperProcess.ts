import { type ChildProcess, spawn } from 'node:child_process';
import { createInterface } from 'node:readline';
import type { Dialog, FileFilter, Message, Tray } from '../types';
import { programEnv } from './programEnv';

/** Functions of a helper script, with parameters and result. The scripts for all systems use the same names. */
export interface HelperCalls {
  dialog: [
    {
      kind: Dialog['kind'];
      title: string;
      /** An existing folder in which the dialog begins. */
      folder: string;
      /** A proposed file name, for saving. */
      name: string;
      filters: readonly FileFilter[];
    },
    string[],
  ];
  setTray: [Pick<Tray, 'icon' | 'tooltip' | 'entries'> | null, void];
  isTrayShown: [null, boolean];
  /**
   * Resolves when the message is on the screen. It stays there until the user closes it, even after this process ends. On
   * Windows, the message would disappear with this process, so the call resolves only when the user has closed the message.
   */
  message: [Message, void];
  notify: [{ id: number; title: string; text: string; appName: string; icon: string }, void];
  reveal: [{ path: string }, void];
}

export type HelperEvent =
  | { readonly event: 'trayChoice'; readonly id: string }
  | { readonly event: 'trayClick' }
  | { readonly event: 'noticeClick'; readonly id: number };

export interface HelperProgram {
  readonly program: string;
  readonly args: readonly string[];
  /** First line of input, for a program that reads its script from there. */
  readonly firstLine?: string;
  /** What to install when the program is missing. */
  readonly hint: string;
}

const SETTLED_AFTER_MS = 2000;

interface Waiting {
  readonly resolve: (result: never) => void;
  readonly reject: (reason: Error) => void;
}

/**
 * Runs the helper script, which shows the system's dialogs, tray icon and notifications. Both sides send JSON, one message a
 * line. The script starts with the first call, and ends after this process, because its input closes then. Except on Windows,
 * an open message keeps the script running until the user closes it.
 */
export class HelperProcess {
  readonly #how: HelperProgram;
  readonly #onEvent: (event: HelperEvent) => void;
  /**
   * Called when the helper ends unexpectedly, so that the tray icon can be shown again. Not called right after the start of the
   * helper, because it would only fail again.
   */
  readonly #onLost: () => void;
  readonly #waiting = new Map<number, Waiting>();
  #child: ChildProcess | undefined;
  #nextId = 1;

  constructor(how: HelperProgram, onEvent: (event: HelperEvent) => void, onLost: () => void) {
    this.#how = how;
    this.#onEvent = onEvent;
    this.#onLost = onLost;
  }

  call<K extends keyof HelperCalls>(name: K, params: HelperCalls[K][0]): Promise<HelperCalls[K][1]> {
    const child = (this.#child ??= this.#start());
    const id = this.#nextId++;
    // Keeps this process alive until the answer. A helper without open calls does not.
    child.ref();
    return new Promise((resolve, reject) => {
      this.#waiting.set(id, { resolve, reject });
      child.stdin?.write(`${JSON.stringify({ id, name, params })}\n`);
    });
  }

  close(): void {
    this.#child?.stdin?.end();
    this.#child = undefined;
  }

  #start(): ChildProcess {
    const { program, args, firstLine, hint } = this.#how;
    const child = spawn(program, args, {
      stdio: ['pipe', 'pipe', 'ignore'],
      detached: process.platform !== 'win32',
      env: programEnv(),
    });
    const startedAt = Date.now();
    const end = (reason: string): void => {
      for (const { reject } of this.#waiting.values()) reject(new Error(reason));
      this.#waiting.clear();
      if (this.#child !== child) return;
      this.#child = undefined;
      // If the helper ends right after its start, something that it needs is missing, so a restart would not help.
      if (Date.now() - startedAt > SETTLED_AFTER_MS) this.#onLost();
    };
    child.on('error', () => end(`${program} cannot be started: ${hint}`));
    child.on('exit', (code) => end(`${program} has ended (code ${code})`));
    child.stdin.on('error', () => {});
    if (firstLine !== undefined) child.stdin.write(`${firstLine}\n`);
    createInterface({ input: child.stdout }).on('line', (line) => {
      this.#hear(line);
      if (this.#waiting.size === 0) child.unref();
    });
    return child;
  }

  #hear(line: string): void {
    const message = JSON.parse(line) as HelperEvent | { id: number; result?: never; error?: string };
    if ('event' in message) {
      this.#onEvent(message);
      return;
    }
    const waiting = this.#waiting.get(message.id);
    this.#waiting.delete(message.id);
    if (message.error !== undefined) waiting?.reject(new Error(message.error));
    else waiting?.resolve(message.result as never);
  }
}
