import { afterEach, beforeEach, vi } from 'vitest';
import { aMailStore } from './mailStore.fixture';

/** Creates a new mail store before each test and silences `console.error`. */
export function eachMailStore(): ReturnType<typeof aMailStore> {
  const store = {} as ReturnType<typeof aMailStore>;
  beforeEach(() => {
    vi.spyOn(console, 'error').mockImplementation(() => {});
    Object.assign(store, aMailStore());
  });
  afterEach(() => {
    store.dataBase.close();
    vi.restoreAllMocks();
  });
  return store;
}
