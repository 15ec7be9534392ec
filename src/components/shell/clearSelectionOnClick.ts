const isWriting = (): boolean =>
  document.activeElement?.matches('input, textarea, [contenteditable]') ?? false;

/**
 * Clears the selected text on a left click, even on buttons. The selection stays on a right click, whose menu needs it, on a
 * click with Shift, which extends it, and while the user edits a text, because the editor's buttons need it.
 */
export function clearSelectionOnClick(): void {
  document.addEventListener('mousedown', ({ button, shiftKey }) => {
    if (button === 0 && !shiftKey && !isWriting()) document.getSelection()?.removeAllRanges();
  });
}
