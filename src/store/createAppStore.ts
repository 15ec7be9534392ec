import { combineReducers, configureStore, type EnhancedStore, type Slice } from '@reduxjs/toolkit';
import type { AppDispatch, RootState } from './state';
import { userSlice } from './user/userSlice';

/** Kept under its `reducerPath`. */
export type AreaSlice = Pick<Slice, 'reducerPath' | 'reducer'>;

export type AppStore = EnhancedStore<RootState> & { readonly dispatch: AppDispatch };

export function createAppStore(slices: readonly AreaSlice[], preloadedState?: Partial<RootState>): AppStore {
  const reducers = Object.fromEntries(
    [userSlice, ...slices].map((slice) => [slice.reducerPath, slice.reducer]),
  );
  return configureStore({
    reducer: combineReducers(reducers),
    preloadedState,
    // Lists hold many thousands of rows, with dates in them: walking through them after each action takes too long.
    middleware: (defaults) => defaults({ immutableCheck: false, serializableCheck: false }),
  }) as unknown as AppStore;
}
