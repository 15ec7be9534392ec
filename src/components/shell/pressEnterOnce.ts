const takesLines = (target: EventTarget | null): boolean =>
  target instanceof HTMLElement && (target.isContentEditable || target.matches('textarea'));

/** Enter that is held down presses a button or sends a form once, not thirty times a second. It still makes new lines. */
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
