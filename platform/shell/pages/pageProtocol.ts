import type { EditAction, MenuEntry, NameRule } from '../types';

/** What a page is told about its window. */
export interface PageSetup {
  /** The function through which the page speaks; it is taken away before the page's own scripts run. */
  readonly voice: string;
  /** The object whose functions this process calls in the page. */
  readonly ear: string;
  readonly toMain: NameRule;
  readonly toPage: NameRule;
  readonly isFrameless: boolean;
  readonly isResizable: boolean;
  readonly hidesOnClose: boolean;
}

/** The screen as the page sees it, without the system's panels. */
export interface PageScreen {
  readonly width: number;
  readonly height: number;
  /** How many points of the screen make one of the page's. */
  readonly scale: number;
}

/** What of the window the pointer has taken hold of: "move", or the sides that follow it. */
export type Grip = 'move' | 'n' | 's' | 'e' | 'w' | 'ne' | 'nw' | 'se' | 'sw';

export type FromPage =
  | { readonly kind: 'ready'; readonly screen: PageScreen }
  /** Only what this process puts into the page runs: its own scripts do not. */
  | { readonly kind: 'scriptsOff' }
  | { readonly kind: 'message'; readonly name: string; readonly data?: unknown }
  | { readonly kind: 'link'; readonly url: string }
  | { readonly kind: 'key'; readonly key: string }
  | { readonly kind: 'grip'; readonly grip: Grip }
  | { readonly kind: 'toggleMaximize' }
  | { readonly kind: 'path'; readonly id: number }
  | { readonly kind: 'menu'; readonly id: number; readonly choice?: string }
  | { readonly kind: 'edit'; readonly action: EditAction };

export type Tell = (message: FromPage) => void;

/** What this process asks of the page. */
export interface PageEar {
  /** Without data it has come in pieces, whose JSON text is so long. */
  message(name: string, data: unknown, length?: number): void;
  /** A part of the JSON text of a long message; `message` follows the last one. */
  piece(text: string): void;
  path(id: number, path: string): void;
  file(id: number): File | undefined;
  menu(id: number, entries: readonly MenuEntry[]): void;
}
