/** Keeps the value that a getter has computed as the object's own property, so that it is computed once. */
export function cacheGetter<T>(owner: object, name: string, value: T): T {
  Object.defineProperty(owner, name, { value, enumerable: true });
  return value;
}

/** Returns `otherwise` if `read` throws. For malformed extensions that do not affect the validity of a certificate. */
export function readOr<T>(read: () => T, otherwise: T): T {
  try {
    return read();
  } catch {
    return otherwise;
  }
}
