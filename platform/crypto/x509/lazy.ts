/** Keeps the value that a getter has computed as the object's own property, so that it is computed once. */
export function cacheGetter<T>(owner: object, name: string, value: T): T {
  Object.defineProperty(owner, name, { value, enumerable: true });
  return value;
}

/** What a malformed extension that only informs counts as. */
export function readOr<T>(read: () => T, otherwise: T): T {
  try {
    return read();
  } catch {
    return otherwise;
  }
}
