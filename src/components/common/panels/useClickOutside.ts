import { type RefObject, useEffectEvent, useLayoutEffect, useRef } from 'react';
import { flushSync } from 'react-dom';

/**
 * Whether the target is in the panel or in a layer above it, such as a dialog. Of two open panels, the one that comes later in
 * the DOM is above.
 */
function isAbove(panel: Element | null, target: Element): boolean {
  if (target.closest('.MuiPopper-root')) return true;
  const layer = target.closest('.MuiModal-root');
  if (!layer || !panel) return layer !== null;
  return (
    layer.contains(panel) || (panel.compareDocumentPosition(layer) & Node.DOCUMENT_POSITION_FOLLOWING) !== 0
  );
}

/**
 * Closes an open panel on a click outside of it. The click also does its usual work, unless it hits the button that opened the
 * panel. The second click of a double click on that button has no effect. Pass the returned ref to the paper of the panel's
 * `Drawer`, and `LETS_CLICKS_THROUGH` to its root.
 */
export function useClickOutside(isOpen: boolean, close: () => void): RefObject<HTMLDivElement | null> {
  const panel = useRef<HTMLDivElement>(null);
  const closeNow = useEffectEvent(() => flushSync(close));
  useLayoutEffect(() => {
    if (!isOpen) return;
    const opener = document.activeElement?.closest('button, [role=button]');
    const listen = (event: MouseEvent): void => {
      const target = event.target as Element;
      if (isAbove(panel.current, target)) return;
      // A click on a notice closes the panel, because it opens the list of events. A click on a link or the close button of the
      // notice leaves the panel open.
      const isNotice = target.closest('[role=alert]') !== null;
      if (isNotice && target.closest('a, button')) return;
      const isOfOpening = event.detail > 1 || opener?.contains(target);
      if (isOfOpening) {
        event.stopPropagation();
        event.preventDefault();
      }
      // Closing on `mousedown` lets the clicked element keep the focus. Notices wait for `click`, because they move when the
      // panel closes and would slip away from the pointer.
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

/** Styles for the `root` slot of a drawer: only its paper takes clicks, the area around it lets them through. */
export const LETS_CLICKS_THROUGH = {
  pointerEvents: 'none',
  '& > .MuiDrawer-paper': { pointerEvents: 'auto' },
};
