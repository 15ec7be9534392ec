import type { AppStore } from '../../store/createAppStore';
import type { Reaction } from '../../store/state';

/** Dispatches the action that a handler of an area returns. Errors are logged, so that one area cannot stop the others. */
export function dispatchReaction({ dispatch }: AppStore, answer: () => Reaction): void {
  try {
    const reaction = answer();
    if (reaction) dispatch(reaction);
  } catch (error) {
    console.error(error);
  }
}
