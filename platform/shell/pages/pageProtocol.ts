import type { EditAction, MenuEntry, NameRule } from '../types';

/** What the script in a page has to know about its window. */
export interface PageSetup {
  /** Name of the global function that sends messages to this process. It is deleted before the page's own scripts run. */
  readonly voice: string;
  /** Name of the global object whose functions this process calls. */
  readonly ear: string;
  readonly toMain: NameRule;
  readonly toPage: NameRule;
  readonly isFrameless: boolean;
  readonly isResizable: boolean;
  readonly hidesOnClose: boolean;
}

/** Screen size in CSS pixels, without the system's panels. */
export interface PageScreen {
  readonly width: number;
  readonly height: number;
  /** Screen pixels per CSS pixel. */
  readonly scale: number;
}

/** What the pointer drags: the whole window, or the border at these sides (n for the top, e for the right). */
export type Grip = 'move' | 'n' | 's' | 'e' | 'w' | 'ne' | 'nw' | 'se' | 'sw';

export type FromPage =
  | { readonly kind: 'ready'; readonly screen: PageScreen }
  /** The page's own scripts do not run because of a browser policy. */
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

/** Functions in the page that this process calls. */
export interface PageEar {
  /**
   * Passes a message to the page. The data of a long message comes before, as JSON text in calls of `piece`. `data` is undefined
   * then, and `length` is the length of the whole text.
   */
  message(name: string, data: unknown, length?: number): void;
  /** A chunk of a long message's JSON text. A call of `message` follows the last chunk. */
  piece(text: string): void;
  path(id: number, path: string): void;
  file(id: number): File | undefined;
  menu(id: number, entries: readonly MenuEntry[]): void;
}
