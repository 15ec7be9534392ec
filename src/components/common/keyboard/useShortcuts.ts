import { useEffect, useEffectEvent } from 'react';

/** Returns a name such as "Ctrl+Shift+Tab". Letter keys are named by their position, so that a Russian layout works, too. */
function keyName(event: KeyboardEvent): string {
  const key = /^Key[A-Z]$/.test(event.code) ? event.code.slice(3) : event.key;
  const control = event.ctrlKey || event.metaKey;
  return `${control ? 'Ctrl+' : ''}${event.altKey ? 'Alt+' : ''}${event.shiftKey ? 'Shift+' : ''}${key}`;
}

/** Whether a dialog or menu is open. MUI then sets `aria-hidden` on the rest of the page. */
export const isBehindDialog = (): boolean => document.querySelector('#root')?.ariaHidden === 'true';

/**
 * Handles keyboard shortcuts while the component is shown and no dialog or menu is open, wherever the focus is. `shortcuts` has
 * keys such as "Ctrl+W".
 */
export function useShortcuts(shortcuts: Readonly<Record<string, () => void>>): void {
  const onKeyDown = useEffectEvent((event: KeyboardEvent) => {
    const run = shortcuts[keyName(event)];
    if (!run || isBehindDialog()) return;
    event.preventDefault();
    run();
  });
  useEffect(() => {
    const listen = (event: KeyboardEvent): void => onKeyDown(event);
    window.addEventListener('keydown', listen);
    return () => window.removeEventListener('keydown', listen);
  }, []);
}
