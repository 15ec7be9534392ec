/**
 * Ends a switch over the members of a union: one that has no case does not compile. What a stored file or another version
 * may hold besides gets the `fallback`.
 */
export const assertNever = <Fallback>(_unhandled: never, fallback: Fallback): Fallback => fallback;

/** No names at all: any other type given to it does not compile, and the compiler says which names are too many. */
export type None<Names extends never> = Names;
