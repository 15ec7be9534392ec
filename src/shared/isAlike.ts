/** Whether two records say the same: for what a form holds and what it began with. Fields without a value do not count. */
export const isAlike = (one: unknown, other: unknown): boolean =>
  JSON.stringify(one) === JSON.stringify(other);
