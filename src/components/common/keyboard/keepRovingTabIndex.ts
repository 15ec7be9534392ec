interface Stops {
  /** Everything inside that can have the focus, and the one of them where the Tab key stops now. */
  reach(): { readonly controls: readonly HTMLElement[]; readonly stop: HTMLElement | undefined };
  /** One of them has got the focus. */
  enter(control: HTMLElement): void;
  /** Where a key leads to; nothing for a key that is not its own. */
  next(event: KeyboardEvent): HTMLElement | undefined;
}

/** Lets the Tab key stop once in an area, whatever comes, goes and is drawn anew there. Gives what ends it. */
export function keepRovingTabIndex(area: HTMLElement, { reach, enter, next }: Stops): () => void {
  const settle = (): void => {
    const { controls, stop } = reach();
    for (const control of controls) {
      const tabIndex = control === stop ? 0 : -1;
      if (control.tabIndex !== tabIndex) control.tabIndex = tabIndex;
    }
  };
  const enterOne = ({ target }: FocusEvent): void => {
    enter(target as HTMLElement);
    settle();
  };
  const pressKey = (event: KeyboardEvent): void => {
    if (event.ctrlKey || event.altKey || event.metaKey) return;
    const control = next(event);
    if (!control) return;
    event.preventDefault();
    control.focus();
  };

  const observer = new MutationObserver(settle);
  observer.observe(area, {
    childList: true,
    subtree: true,
    attributeFilter: ['disabled', 'tabindex', 'class', 'aria-current'],
  });
  area.addEventListener('focusin', enterOne);
  area.addEventListener('keydown', pressKey);
  settle();
  return () => {
    observer.disconnect();
    area.removeEventListener('focusin', enterOne);
    area.removeEventListener('keydown', pressKey);
  };
}
