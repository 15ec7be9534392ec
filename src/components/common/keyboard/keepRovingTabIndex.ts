interface Stops {
  /** Returns all controls of the area, and the one where the Tab key stops. */
  reach(): { readonly controls: readonly HTMLElement[]; readonly stop: HTMLElement | undefined };
  /** Called when a control gets the focus. */
  enter(control: HTMLElement): void;
  /** Returns the control that a key leads to, or undefined if the key has no meaning here. */
  next(event: KeyboardEvent): HTMLElement | undefined;
}

/** Makes the Tab key stop only once in an area (roving tabindex), even if its controls change. Returns a cleanup function. */
export function keepRovingTabIndex(area: HTMLElement, { reach, enter, next }: Stops): () => void {
  const settle = (): void => {
    const { controls, stop } = reach();
    for (const control of controls) {
      const tabIndex = control === stop && control.ariaDisabled !== 'true' ? 0 : -1;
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
  // If the user leaves a disabled button, the Tab key must stop at another one.
  area.addEventListener('focusout', settle);
  area.addEventListener('keydown', pressKey);
  settle();
  return () => {
    observer.disconnect();
    area.removeEventListener('focusin', enterOne);
    area.removeEventListener('focusout', settle);
    area.removeEventListener('keydown', pressKey);
  };
}
