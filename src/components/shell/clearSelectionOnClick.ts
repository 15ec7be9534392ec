const isWriting = (): boolean =>
  document.activeElement?.matches('input, textarea, [contenteditable]') ?? false;

/**
 * Selected text is let go of by a click on anything, buttons too. A right click keeps it for its menu, and what is
 * being written keeps it for the buttons of its editor.
 */
export function clearSelectionOnClick(): void {
  document.addEventListener('mousedown', ({ button, shiftKey }) => {
    if (button === 0 && !shiftKey && !isWriting()) document.getSelection()?.removeAllRanges();
  });
}
