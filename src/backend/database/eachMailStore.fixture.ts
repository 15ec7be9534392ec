import { afterEach, beforeEach, vi } from 'vitest';
import { aMailStore } from './mailStore.fixture';

/** A mail store of its own for each test of a file. What goes to the error output is held back there. */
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
