import { type RefObject, useEffect, useState } from 'react';

/** Returns whether more content can be scrolled into view at the left and at the right edge of an element. */
export function useHiddenSides(scroller: RefObject<HTMLElement | null>) {
  const [hidden, setHidden] = useState({ left: false, right: false });
  useEffect(() => {
    const element = scroller.current;
    if (!element) return;
    const measure = (): void => {
      const { scrollLeft, clientWidth, scrollWidth } = element;
      const now = { left: scrollLeft > 0, right: scrollLeft + clientWidth < scrollWidth - 1 };
      setHidden((before) => (before.left === now.left && before.right === now.right ? before : now));
    };
    const observer = new ResizeObserver(measure);
    observer.observe(element);
    // The width of the content changes, too, when tabs open or close or columns are resized.
    const changes = new MutationObserver(measure);
    changes.observe(element, { childList: true });
    if (element.firstElementChild) observer.observe(element.firstElementChild);
    element.addEventListener('scroll', measure);
    return () => {
      observer.disconnect();
      changes.disconnect();
      element.removeEventListener('scroll', measure);
    };
  }, [scroller]);
  return hidden;
}
