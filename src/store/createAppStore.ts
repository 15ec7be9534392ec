import {
  combineReducers,
  configureStore,
  type EnhancedStore,
  type Slice,
  type StoreEnhancer,
} from '@reduxjs/toolkit';
import type { AppDispatch, RootState } from './state';
import { userSlice } from './user/userSlice';

/** A slice whose state is stored in `RootState` under `reducerPath`. */
export type AreaSlice = Pick<Slice, 'reducerPath' | 'reducer'>;

export type AppStore = EnhancedStore<RootState> & { readonly dispatch: AppDispatch };

/**
 * React throws inside a store listener if too many updates come at once. This enhancer catches the error, so that the code that
 * dispatched the action continues, and calls the listener again later.
 */
const retryFailedListeners: StoreEnhancer =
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
    // These checks would walk through the whole state after each action, which takes too long with many thousands of rows.
    middleware: (defaults) => defaults({ immutableCheck: false, serializableCheck: false }),
    enhancers: (defaults) => defaults().concat(retryFailedListeners),
  }) as unknown as AppStore;
}
