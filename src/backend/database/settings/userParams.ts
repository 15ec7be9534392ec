/*
 * Reads and writes named text values in `user_params`. A missing name and a stored NULL both read
 * as undefined, and writing replaces an earlier value.
 */
import type { Store } from '../Store';

export function readParam(store: Store, name: string, isThrowing: boolean): string | undefined {
  const query = 'SELECT value FROM user_params WHERE name = ?';
  return store.executeQuery<{ value: string | null }>(query, isThrowing, name)[0]?.value ?? undefined;
}

export function writeParam(store: Store, name: string, value: string): void {
  store.run(
    'INSERT INTO user_params (name, value) VALUES (?, ?) ON CONFLICT (name) DO UPDATE SET value = excluded.value',
    name,
    value,
  );
}
