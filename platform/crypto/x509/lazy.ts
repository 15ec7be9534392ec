/** Keeps the value that a getter has computed as the object's own property, so that it is computed once. */
export function keep<T>(owner: object, name: string, value: T): T {
  Object.defineProperty(owner, name, { value, enumerable: true });
  return value;
}
