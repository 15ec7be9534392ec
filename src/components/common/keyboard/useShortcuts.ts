import { useEffect, useEffectEvent } from 'react';

/** "Ctrl+Shift+Tab"; letters by their place on the keyboard, so that a Russian layout makes no difference. */
function keyName(event: KeyboardEvent): string {
  const key = /^Key[A-Z]$/.test(event.code) ? event.code.slice(3) : event.key;
  const control = event.ctrlKey || event.metaKey;
  return `${control ? 'Ctrl+' : ''}${event.altKey ? 'Alt+' : ''}${event.shiftKey ? 'Shift+' : ''}${key}`;
}

/** The toolkit hides the page behind an open dialog or menu. */
export const isBehindDialog = (): boolean => document.querySelector('#root')?.ariaHidden === 'true';

/** Runs the work of the pressed keys, wherever the focus is, for as long as the component is shown. */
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
