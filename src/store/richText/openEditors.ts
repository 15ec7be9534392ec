/** A text editor with its undo history. It exists until `releaseEditor` is called, even while its tab is not shown. */
export interface OpenEditor {
  /** Reports new input to the owner of the text at once, instead of after a pause in typing. */
  readonly flush: () => void;
  /** Like `flush`, but also reports a text that the user has not changed, exactly as the editor shows it. */
  readonly handOver: () => void;
  /** Focuses the editor. By default, the cursor stays where the user left it. */
  readonly focus: (place?: 'end') => void;
  /** Whether `element` is the editable element of this editor. */
  readonly holds: (element: Element) => boolean;
  readonly isShown: () => boolean;
  /** Time of the last focus, from `performance.now()`. 0 if the editor never had the focus. */
  readonly usedAt: number;
  readonly destroy: () => void;
}

const editors = new Map<string, OpenEditor>();
const listeners = new Set<() => void>();
export const notifyEditorListeners = (): void => listeners.forEach((listener) => listener());

export const findEditor = (key: string): OpenEditor | undefined => editors.get(key);

/** Returns the one of two editors that had the focus last. The second one only counts while it is shown. */
export function findLastFocusedEditor(key: string, otherKey: string | undefined): OpenEditor | undefined {
  const [editor, other] = [key, otherKey ?? ''].map(findEditor);
  return editor && other?.isShown() && other.usedAt > editor.usedAt ? other : editor;
}

export function registerEditor(key: string, editor: OpenEditor): void {
  editors.set(key, editor);
  // Editors are created while a component renders. React does not allow updates of other components then, so notify later.
  queueMicrotask(notifyEditorListeners);
}

export function onEditorsChange(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

/** Call this before a text is compared, stored or sent, or else the input of the last half second is missing. */
export const flushEditor = (key: string): void => editors.get(key)?.flush();

/** Call this before a letter is sent, so that the recipient gets exactly the text that the user has seen. */
export const reportShownText = (key: string): void => editors.get(key)?.handOver();

export const flushEditors = (): void => editors.forEach((editor) => editor.flush());

export const focusEditor = (key: string, place?: 'end'): void => editors.get(key)?.focus(place);

/**
 * Focuses the editor of `element` with the cursor where the user left it, since `element.focus()` would move it to the start.
 * Returns false if the element belongs to no editor.
 */
export function focusEditorOf(element: Element): boolean {
  const editor = [...editors.values()].find((one) => one.holds(element));
  editor?.focus();
  return editor !== undefined;
}

/** Deletes an editor and its undo history. Call this when the text is closed. */
export function releaseEditor(key: string): void {
  const editor = editors.get(key);
  if (!editor) return;
  editor.flush();
  editors.delete(key);
  editor.destroy();
  notifyEditorListeners();
}
