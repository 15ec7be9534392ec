import type { AppThunk, RootState } from './state';

/**
 * Returns a thunk that reads data and saves it in the state. `replaced` returns the parts of the state that the data replaces. If
 * these have changed during the read, the data may be outdated and is read again. Of parallel calls, only the last one reads
 * again, or else they would trigger each other.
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
