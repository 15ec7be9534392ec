import type { PayloadAction } from '@reduxjs/toolkit';

/** The reducer of an action that applies a plain function to the state. */
export const reducerOf =
  <State, Payload>(change: (state: State, payload: Payload) => void) =>
  (state: State, { payload }: PayloadAction<Payload>): void =>
    change(state, payload);
