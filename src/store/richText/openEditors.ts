/** The editor of a text that is being written. It lives until it is released, whether or not its tab is shown. */
export interface OpenEditor {
  /** Hands over at once what has been typed since the last time. */
  readonly flush: () => void;
  /** Hands over the text as it stands there, also when nobody has changed what its owner gave. */
  readonly handOver: () => void;
  /** Lets the user go on where he was, or at the end. */
  readonly focus: (place?: 'end') => void;
  /** The element that is written in. */
  readonly holds: (element: Element) => boolean;
  readonly isShown: () => boolean;
  /** When the user was in it last; 0 before that. */
  readonly usedAt: number;
  readonly destroy: () => void;
}

const editors = new Map<string, OpenEditor>();
const listeners = new Set<() => void>();
export const tellOfEditors = (): void => listeners.forEach((listener) => listener());

export const findEditor = (key: string): OpenEditor | undefined => editors.get(key);

/** The one of two texts that the user was in last. The first, unless the other is shown. */
export function findUsedEditor(key: string, otherKey: string | undefined): OpenEditor | undefined {
  const [editor, other] = [key, otherKey ?? ''].map(findEditor);
  return editor && other?.isShown() && other.usedAt > editor.usedAt ? other : editor;
}

export function keepEditor(key: string, editor: OpenEditor): void {
  editors.set(key, editor);
  // Nobody may be told while the window is being drawn.
  queueMicrotask(tellOfEditors);
}

export function onEditorsChange(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

/** Before a text is checked, stored or sent: the last keys wait for half a second otherwise. */
export const flushEditor = (key: string): void => editors.get(key)?.flush();

/** Before a text goes out: what is sent is what its user has seen. */
export const handOverText = (key: string): void => editors.get(key)?.handOver();

export const flushEditors = (): void => editors.forEach((editor) => editor.flush());

export const focusEditor = (key: string, place?: 'end'): void => editors.get(key)?.focus(place);

/** An editor that is merely focused begins at its first letter: this one goes on where the user was. */
export function goOnWriting(element: Element): boolean {
  const editor = [...editors.values()].find((one) => one.holds(element));
  editor?.focus();
  return editor !== undefined;
}

/** When the text is closed for good. Its undo history goes with it. */
export function releaseEditor(key: string): void {
  const editor = editors.get(key);
  if (!editor) return;
  editor.flush();
  editors.delete(key);
  editor.destroy();
  tellOfEditors();
}
