import type { AppStore } from '../../store/createAppStore';
import type { Reaction } from '../../store/state';

/** Dispatches what an area answers with. A fault in one area keeps nothing from the others. */
export function dispatchReaction({ dispatch }: AppStore, answer: () => Reaction): void {
  try {
    const reaction = answer();
    if (reaction) dispatch(reaction);
  } catch (error) {
    console.error(error);
  }
}
