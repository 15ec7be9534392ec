import { controlsIn } from './controlsIn';

const TOOLBAR = '[role=toolbar]';

const takesArrows = (target: EventTarget | null): boolean =>
  target instanceof HTMLElement && target.matches('input:not([type=checkbox]), textarea');

/**
 * The `ref` of every toolbar: the Tab key stops in it once, at the control that was used last, and the arrow keys, Home and
 * End lead to the others. One inside another belongs to that.
 */
export function oneStop(bar: HTMLElement | null): (() => void) | undefined {
  if (!bar || bar.parentElement?.closest(TOOLBAR)) return;
  let stop: HTMLElement | undefined;

  /** Buttons come and go, and get back into reach when they are drawn anew. */
  const settle = (): void => {
    const controls = controlsIn(bar);
    if (!stop || !controls.includes(stop)) stop = controls.find(({ tabIndex }) => tabIndex === 0);
    stop ??= controls[0];
    for (const control of controls) {
      const tabIndex = control === stop ? 0 : -1;
      if (control.tabIndex !== tabIndex) control.tabIndex = tabIndex;
    }
  };
  const enter = ({ target }: FocusEvent): void => {
    stop = target as HTMLElement;
    settle();
  };
  const pressKey = (event: KeyboardEvent): void => {
    if (event.ctrlKey || event.altKey || event.metaKey || takesArrows(event.target)) return;
    const controls = controlsIn(bar);
    const place = controls.indexOf(event.target as HTMLElement);
    const next = {
      ArrowRight: (place + 1) % controls.length,
      ArrowLeft: place - 1,
      Home: 0,
      End: -1,
    }[event.key];
    if (next === undefined || place === -1) return;
    event.preventDefault();
    controls.at(next)!.focus();
  };

  const observer = new MutationObserver(settle);
  observer.observe(bar, {
    childList: true,
    subtree: true,
    attributeFilter: ['disabled', 'tabindex', 'class'],
  });
  bar.addEventListener('focusin', enter);
  bar.addEventListener('keydown', pressKey);
  settle();
  return () => {
    observer.disconnect();
    bar.removeEventListener('focusin', enter);
    bar.removeEventListener('keydown', pressKey);
  };
}
