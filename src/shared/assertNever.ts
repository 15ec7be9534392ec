/**
 * Ends a switch over the members of a union: one that has no case does not compile. What a stored file or another version
 * may hold besides gets the `fallback`.
 */
export const assertNever = <Fallback>(_unhandled: never, fallback: Fallback): Fallback => fallback;
