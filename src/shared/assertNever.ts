/**
 * Default case of a switch over a union type: a missing case does not compile. Returns `fallback` for unknown values, which
 * stored files or other program versions may contain.
 */
export const assertNever = <Fallback>(_unhandled: never, fallback: Fallback): Fallback => fallback;

/** Compiles only if `Names` is empty. Otherwise the compiler error lists the names. */
export type AssertEmpty<Names extends never> = Names;
