const takesLines = (target: EventTarget | null): boolean =>
  target instanceof HTMLElement && (target.isContentEditable || target.matches('textarea'));

/**
 * Holding Enter down presses a button or submits a form once, not thirty times a second. In multi-line fields Enter still
 * repeats.
 */
export function pressEnterOnce(): void {
  window.addEventListener(
    'keydown',
    (event) => {
      const { key, repeat, ctrlKey, metaKey, target } = event;
      if (key !== 'Enter' || !repeat || (takesLines(target) && !ctrlKey && !metaKey)) return;
      event.preventDefault();
      event.stopPropagation();
    },
    true,
  );
}
