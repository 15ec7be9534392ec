/**
 * Whether two records have the same JSON text, so undefined properties do not count. Forms use this to find out whether the user
 * has changed something.
 */
export const haveSameJson = (one: unknown, other: unknown): boolean =>
  JSON.stringify(one) === JSON.stringify(other);
