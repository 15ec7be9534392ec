/** Replaces a getter of `owner` with the value that it has computed, so that it runs only once. */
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
