type NameIn<Area> = Area extends unknown ? keyof Area : never;

type Repeated<Areas> = Areas extends readonly [infer First, ...infer Rest]
  ? (keyof First & NameIn<Rest[number]>) | Repeated<Rest>
  : never;

type Joined<Areas> = Areas extends readonly [infer First, ...infer Rest] ? First & Joined<Rest> : unknown;

/**
 * Merges the handlers of all areas into one record. A name that two areas have does not compile, because one handler would
 * silently replace the other.
 */
export const joinHandlers = <const Areas extends readonly object[]>(
  ...areas: [Repeated<Areas>] extends [never] ? Areas : readonly Repeated<Areas>[]
): Joined<Areas> => Object.assign({}, ...areas) as Joined<Areas>;
