type NameIn<Area> = Area extends unknown ? keyof Area : never;

type Repeated<Areas> = Areas extends readonly [infer First, ...infer Rest]
  ? (keyof First & NameIn<Rest[number]>) | Repeated<Rest>
  : never;

type Joined<Areas> = Areas extends readonly [infer First, ...infer Rest] ? First & Joined<Rest> : unknown;

/** The handlers of all areas in one record. A name that two of them have does not compile: the last would win. */
export const joinHandlers = <const Areas extends readonly object[]>(
  ...areas: [Repeated<Areas>] extends [never] ? Areas : readonly Repeated<Areas>[]
): Joined<Areas> => Object.assign({}, ...areas) as Joined<Areas>;
