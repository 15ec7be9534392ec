import {
  combineReducers,
  configureStore,
  type EnhancedStore,
  type Slice,
  type StoreEnhancer,
} from '@reduxjs/toolkit';
import type { AppDispatch, RootState } from './state';
import { userSlice } from './user/userSlice';

/** Kept under its `reducerPath`. */
export type AreaSlice = Pick<Slice, 'reducerPath' | 'reducer'>;

export type AppStore = EnhancedStore<RootState> & { readonly dispatch: AppDispatch };

/**
 * While many changes come at once, the window may refuse to be drawn once more. That ends no work that is half done: it is
 * drawn when it has caught its breath.
 */
const drawAgain: StoreEnhancer =
  (createStore) =>
  (...given) => {
    const store = createStore(...given);
    const listening = (listener: () => void) => () => {
      try {
        listener();
      } catch (error) {
        console.error(error);
        setTimeout(listener);
      }
    };
    return { ...store, subscribe: (listener) => store.subscribe(listening(listener)) };
  };

export function createAppStore(slices: readonly AreaSlice[], preloadedState?: Partial<RootState>): AppStore {
  const reducers = Object.fromEntries(
    [userSlice, ...slices].map((slice) => [slice.reducerPath, slice.reducer]),
  );
  return configureStore({
    reducer: combineReducers(reducers),
    preloadedState,
    // Lists hold many thousands of rows, with dates in them: walking through them after each action takes too long.
    middleware: (defaults) => defaults({ immutableCheck: false, serializableCheck: false }),
    enhancers: (defaults) => defaults().concat(drawAgain),
  }) as unknown as AppStore;
}
