import type { AppStore } from '../../store/createAppStore';
import { deleteTabData } from '../../store/deleteTabData';
import { routeFamily, tabKey } from '../../store/user/routes';
import { abortTabSignal } from '../../store/user/tabSignals';
import type { Area } from './area';
import { dispatchReaction } from './dispatchReaction';

/** Delay before a closed tab's state is deleted: its screen still reads the state while it unmounts. */
const STATE_STAYS_MS = 400;

/** Cleans up after every closed tab. A tab that was replaced by another (`takenOver`) counts as open until that one closes. */
export function watchClosedTabs(store: AppStore, areas: readonly Area[]): void {
  const openRoutes = (): string[] =>
    store.getState().user.userTabs.flatMap(({ route, takenOver = [] }) => [route, ...takenOver]);
  let before = openRoutes();
  store.subscribe(() => {
    const now = openRoutes();
    const closed = before.filter((route) => !now.includes(route));
    before = now;
    closed.forEach(cleanUp);
  });

  function cleanUp(fullRoute: string): void {
    abortTabSignal(fullRoute);
    const route = routeFamily(fullRoute);
    const index = tabKey(fullRoute);
    for (const { onTabClosed } of areas) dispatchReaction(store, () => onTabClosed?.({ route, index }));
    setTimeout(() => {
      if (!openRoutes().includes(fullRoute)) store.dispatch(deleteTabData({ route, index }));
    }, STATE_STAYS_MS);
  }
}
