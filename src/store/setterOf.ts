import { reducerOf } from './reducerOf';

/** For the slice of a state: `const set = setterOf<State>()`, and `set('list')` is the reducer that stores what an action carries. */
export const setterOf =
  <State extends object>() =>
  <Key extends keyof State>(key: Key) =>
    reducerOf((state: State, value: State[Key]) => {
      state[key] = value;
    });
