import type { AppStore } from '../../store/createAppStore';
import type { Reaction } from '../../store/state';
import { COMMON_PUSH, type CommonPushes } from '../../types/messages';
import type { Area } from './area';
import { dispatchReaction } from './dispatchReaction';

type Listener = (data: unknown) => Reaction;
type Listeners = Readonly<Record<string, Listener | undefined>>;

/**
 * Passes messages from the main process and the workers to the areas that handle them. Messages that arrive before the store
 * exists wait for it.
 */
export function subscribeMainProcessEvents(areas: readonly Area[], opening: Promise<AppStore>): void {
  const react = (answer: () => Reaction) =>
    void opening.then(
      (store) => dispatchReaction(store, answer),
      // Ignored here, because `renderApp` rejects with the same error.
      () => {},
    );
  for (const { channels } of areas) {
    for (const [name, listener] of Object.entries((channels ?? {}) as Listeners)) {
      if (listener) window.quorvex.getFromMain(name, (data) => react(() => listener(data)));
    }
  }
  window.quorvex.getFromMain(COMMON_PUSH, (message) => {
    const { functionName, data } = message as { functionName: keyof CommonPushes; data: unknown };
    const listeners = areas.flatMap(({ pushes }) => (pushes as Listeners | undefined)?.[functionName] ?? []);
    if (listeners.length === 0) console.log('Unknown renderer API function:', functionName);
    for (const listener of listeners) react(() => listener(data));
  });
}
