import { SKIPPED } from './controlsIn';
import { keepRovingTabIndex } from './keepRovingTabIndex';

const ENTRY = '.entry';

const allIn = (list: HTMLElement, wanted: string): HTMLElement[] => [
  ...list.querySelectorAll<HTMLElement>(`${wanted}:not(${SKIPPED})`),
];

/**
 * The `ref` callback for a list of `SideBarListItem`s. The Tab key stops only at the entry that was used last, or else at the
 * selected one. Up, Down, Home and End lead to other entries, Left and Right to the buttons beside an entry.
 */
export function rovingTabIndexList(list: HTMLElement | null): (() => void) | undefined {
  if (!list) return undefined;
  let last: HTMLElement | undefined;
  return keepRovingTabIndex(list, {
    reach() {
      const entries = allIn(list, ENTRY);
      const shown = entries.find((entry) => entry.matches('[aria-current]')) ?? entries[0];
      return { controls: allIn(list, 'button'), stop: last && entries.includes(last) ? last : shown };
    },
    enter(control) {
      last = control.parentElement?.closest('div')?.querySelector<HTMLElement>(ENTRY) ?? last;
    },
    next({ key, target, shiftKey }) {
      const entries = allIn(list, ENTRY);
      const place = last ? entries.indexOf(last) : -1;
      if (shiftKey || place === -1) return undefined;
      // Some buttons replace each other when the pointer is on the entry, so hidden ones are skipped.
      const beside = allIn(entries[place]!.parentElement!, 'button').filter((one) => one.checkVisibility());
      const at = beside.indexOf(target as HTMLElement);
      return {
        ArrowDown: entries[place + 1],
        ArrowUp: entries[place - 1],
        Home: entries[0],
        End: entries.at(-1),
        ArrowRight: beside[at + 1],
        ArrowLeft: beside[at - 1],
      }[key];
    },
  });
}
