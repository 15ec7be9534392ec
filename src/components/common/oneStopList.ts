const ENTRY = '.entry';

const allIn = (list: HTMLElement, wanted: string): HTMLElement[] => [
  ...list.querySelectorAll<HTMLElement>(`${wanted}:enabled`),
];

/**
 * The `ref` of a list of `SideBarListItem`s: the Tab key stops in it once, at the entry that was used last or that is shown.
 * Up and down, Home and End lead to the other entries; right and left to the buttons beside one.
 */
export function oneStopList(list: HTMLElement | null): (() => void) | undefined {
  if (!list) return undefined;
  let last: HTMLElement | undefined;

  /** Entries come and go, and get back into reach when they are drawn anew. */
  const settle = (): void => {
    const entries = allIn(list, ENTRY);
    const stop =
      last && entries.includes(last)
        ? last
        : (entries.find((entry) => entry.matches('[aria-current]')) ?? entries[0]);
    for (const control of allIn(list, 'button')) {
      const tabIndex = control === stop ? 0 : -1;
      if (control.tabIndex !== tabIndex) control.tabIndex = tabIndex;
    }
  };
  const enter = ({ target }: FocusEvent): void => {
    last = (target as HTMLElement).parentElement?.closest('div')?.querySelector<HTMLElement>(ENTRY) ?? last;
    settle();
  };
  const pressKey = (event: KeyboardEvent): void => {
    if (event.ctrlKey || event.altKey || event.metaKey || event.shiftKey) return;
    const entries = allIn(list, ENTRY);
    const place = last ? entries.indexOf(last) : -1;
    if (place === -1) return;
    // Some take each other's place.
    const beside = allIn(entries[place]!.parentElement!, 'button').filter((one) => one.checkVisibility());
    const at = beside.indexOf(event.target as HTMLElement);
    const next = {
      ArrowDown: entries[place + 1],
      ArrowUp: entries[place - 1],
      Home: entries[0],
      End: entries.at(-1),
      ArrowRight: beside[at + 1],
      ArrowLeft: beside[at - 1],
    }[event.key];
    if (!next) return;
    event.preventDefault();
    next.focus();
  };

  const observer = new MutationObserver(settle);
  observer.observe(list, {
    childList: true,
    subtree: true,
    attributeFilter: ['disabled', 'tabindex', 'aria-current'],
  });
  list.addEventListener('focusin', enter);
  list.addEventListener('keydown', pressKey);
  settle();
  return () => {
    observer.disconnect();
    list.removeEventListener('focusin', enter);
    list.removeEventListener('keydown', pressKey);
  };
}
