/**
 * Whether two records have the same JSON text, so undefined properties do not count. Tells whether the user has changed a form.
 */
export const haveSameJson = (one: unknown, other: unknown): boolean =>
  JSON.stringify(one) === JSON.stringify(other);
