import type { PayloadAction } from '@reduxjs/toolkit';

/** Returns a reducer that calls `change` with the state and the payload of the action. */
export const reducerOf =
  <State, Payload>(change: (state: State, payload: Payload) => void) =>
  (state: State, { payload }: PayloadAction<Payload>): void =>
    change(state, payload);
