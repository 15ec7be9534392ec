import type { AppThunk, RootState } from './state';

/**
 * Reads what is to take the place of what the window shows, and saves it. When that has changed meanwhile, the answer may be from before
 * the change and would undo it: then it is read once more. Of several readings at a time the last one alone does so, and the others end
 * with it: each that saves its answer disturbs all others. `replaced` gives the parts of the state that are saved anew.
 */
export function reloadUntilStable<T>(
  replaced: (state: RootState) => readonly unknown[],
  read: (state: RootState) => Promise<T>,
  save: (found: T) => AppThunk,
): () => AppThunk<Promise<void>> {
  let last: Promise<void> | undefined;
  return () => (dispatch, getState) => {
    const readOn = async (): Promise<void> => {
      for (;;) {
        const before = replaced(getState());
        const found = await read(getState());
        if (replaced(getState()).every((part, place) => part === before[place])) return dispatch(save(found));
        if (last !== own) return last;
      }
    };
    const own = readOn();
    last = own;
    return own;
  };
}
