import { type RefObject, useEffectEvent, useLayoutEffect, useRef } from 'react';
import { flushSync } from 'react-dom';

/** Whether something lies over the panel or in it, and is not beside it. Of two open panels the later one lies above. */
function isAbove(panel: Element | null, target: Element): boolean {
  if (target.closest('.MuiPopper-root')) return true;
  const layer = target.closest('.MuiModal-root');
  if (!layer || !panel) return layer !== null;
  return (
    layer.contains(panel) || (panel.compareDocumentPosition(layer) & Node.DOCUMENT_POSITION_FOLLOWING) !== 0
  );
}

/**
 * A click beside an open panel closes it and does what was clicked. Only the button that has opened the panel does nothing
 * more, nor does the second half of a double click on it. The panel's `Drawer` gets `LETS_CLICKS_THROUGH`, and its
 * paper the ref that comes back.
 */
export function useClickBeside(isOpen: boolean, close: () => void): RefObject<HTMLDivElement | null> {
  const panel = useRef<HTMLDivElement>(null);
  const closeNow = useEffectEvent(() => flushSync(close));
  useLayoutEffect(() => {
    if (!isOpen) return;
    const opener = document.activeElement?.closest('button, [role=button]');
    const listen = (event: MouseEvent): void => {
      const target = event.target as Element;
      if (isAbove(panel.current, target)) return;
      // It leads to the list of events, as the bell does. Its links and its cross have nothing to do with the panel.
      const isNotice = target.closest('[role=alert]') !== null;
      if (isNotice && target.closest('a, button')) return;
      const isOfOpening = event.detail > 1 || opener?.contains(target);
      if (isOfOpening) {
        event.stopPropagation();
        event.preventDefault();
      }
      // The press already: what it focuses keeps the focus, and the click finds no panel any more. A notice would slip away from
      // under the pointer.
      const closesAt = isOfOpening || isNotice ? 'click' : 'mousedown';
      if (event.type === closesAt && event.detail < 2) closeNow();
    };
    window.addEventListener('mousedown', listen, { capture: true });
    window.addEventListener('click', listen, { capture: true });
    return () => {
      window.removeEventListener('mousedown', listen, { capture: true });
      window.removeEventListener('click', listen, { capture: true });
    };
  }, [isOpen]);
  return panel;
}

/** For the `root` slot of a drawer. Its paper takes clicks, and nothing around it. */
export const LETS_CLICKS_THROUGH = {
  pointerEvents: 'none',
  '& > .MuiDrawer-paper': { pointerEvents: 'auto' },
};
