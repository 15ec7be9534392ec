import { nameKey } from '../x509/names';

const keys = new WeakMap<Uint8Array, string>();

/** The key of a name inside a certificate or a list; each is compared with all others again and again. */
export function keyOfName(name: Uint8Array): string {
  let key = keys.get(name);
  if (key === undefined) keys.set(name, (key = nameKey(name)));
  return key;
}

export const isSameName = (a: Uint8Array, b: Uint8Array): boolean => keyOfName(a) === keyOfName(b);
