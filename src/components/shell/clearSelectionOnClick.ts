const isWriting = (): boolean =>
  document.activeElement?.matches('input, textarea, [contenteditable]') ?? false;

/**
 * Clears the selected text on every left click, even on buttons. While the user edits a text, the selection stays, because the
 * editor's buttons need it.
 */
export function clearSelectionOnClick(): void {
  document.addEventListener('mousedown', ({ button, shiftKey }) => {
    if (button === 0 && !shiftKey && !isWriting()) document.getSelection()?.removeAllRanges();
  });
}
