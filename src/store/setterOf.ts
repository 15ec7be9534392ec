import { reducerOf } from './reducerOf';

/**
 * Creates reducers that store the payload of an action. With `const set = setterOf<State>()`, `set('list')` sets `state.list`.
 */
export const setterOf =
  <State extends object>() =>
  <Key extends keyof State>(key: Key) =>
    reducerOf((state: State, value: State[Key]) => {
      state[key] = value;
    });
