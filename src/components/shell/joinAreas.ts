import { createContext, useContext } from 'react';
import { routeFamily, tabKey } from '../../store/user/routes';
import type { Area, MenuSection, NoticeLinks, Placeholder, Screen, TopBarPanel } from './area';

/** The entries of all areas, merged. */
export interface Areas {
  readonly list: readonly Area[];
  readonly menu: readonly MenuSection[];
  readonly panels: readonly TopBarPanel[];
  /** Actions to offer below a notice with this title. */
  findLinks(title: string): NoticeLinks | undefined;
  /** Undefined if this build lacks the area of the route, such as mail. */
  findScreen(route: string): Screen | undefined;
  findPlaceholder(name: string): Placeholder;
  /** Name of the area that the route belongs to, as shown in the bell's panel. Undefined for some routes, such as the journal. */
  findService(route: string): string | undefined;
  /**
   * Whether the program can open this tab at startup. Only main screens qualify: a tab with an opened file cannot be restored.
   */
  canBeHome(route: string): boolean;
}

const inOrder = <T extends { readonly order: number }>(entries: readonly T[]): T[] =>
  [...entries].sort((a, b) => a.order - b.order);

export function joinAreas(list: readonly Area[]): Areas {
  const screens = list.flatMap((area) => area.screens ?? []);
  /** "/mail" has no key, "/journal/:0" has one. */
  const hasKey = (route: string): boolean => /^\/[^/]*\/./s.test(route);
  const findScreen = (route: string): Screen | undefined =>
    screens.find(({ path }) => routeFamily(path) === routeFamily(route) && hasKey(path) === hasKey(route));
  const words = screens.map(({ path }) => routeFamily(path));
  const twice = words.find((word, index) => words.indexOf(word) !== index);
  if (twice) throw new Error(`Two screens have routes that begin with /${twice}`);
  return {
    list,
    menu: inOrder(list.flatMap((area) => area.menu ?? [])),
    panels: inOrder(list.flatMap((area) => area.panels ?? [])),
    findLinks: (title) =>
      list.flatMap((area) => area.noticeLinks ?? []).find(({ phrase }) => title.includes(phrase)),
    findScreen,
    findPlaceholder: (name) => {
      const found = list.find(({ placeholders }) => placeholders && Object.hasOwn(placeholders, name));
      if (!found) throw new Error(`No area has a placeholder "${name}"`);
      return found.placeholders![name]!;
    },
    findService: (route) =>
      list.find(({ service }) => service?.routes.includes(routeFamily(route)))?.service?.name,
    canBeHome: (route) => Boolean(findScreen(route)?.isSection) && tabKey(route) === '0',
  };
}

export const AreasContext = createContext<Areas>(joinAreas([]));
export const useAreas = (): Areas => useContext(AreasContext);
