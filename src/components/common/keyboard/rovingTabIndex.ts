import { controlsIn } from './controlsIn';
import { keepRovingTabIndex } from './keepRovingTabIndex';

const TOOLBAR = '[role=toolbar]';

const takesArrows = (target: EventTarget | null): boolean =>
  target instanceof HTMLElement && target.matches('input:not([type=checkbox]), textarea');

/**
 * The `ref` callback of every toolbar. The Tab key stops only at the control that was used last, and the arrow keys, Home and End
 * lead to the others. A toolbar inside another one counts as part of the outer one.
 */
export function rovingTabIndex(bar: HTMLElement | null): (() => void) | undefined {
  if (!bar || bar.parentElement?.closest(TOOLBAR)) return;
  let stop: HTMLElement | undefined;
  return keepRovingTabIndex(bar, {
    reach() {
      const controls = controlsIn(bar);
      if (!stop || !controls.includes(stop)) stop = controls.find(({ tabIndex }) => tabIndex === 0);
      stop ??= controls[0];
      return { controls, stop };
    },
    enter(control) {
      stop = control;
    },
    next({ key, target }) {
      if (takesArrows(target)) return undefined;
      const controls = controlsIn(bar);
      const place = controls.indexOf(target as HTMLElement);
      if (place === -1) return undefined;
      const at = { ArrowRight: (place + 1) % controls.length, ArrowLeft: place - 1, Home: 0, End: -1 }[key];
      return at === undefined ? undefined : controls.at(at);
    },
  });
}
