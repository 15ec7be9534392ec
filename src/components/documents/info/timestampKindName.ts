const KINDS: Readonly<Record<number, string>> = {
  1: 'Штамп времени на данные',
  2: 'Штамп времени на подпись',
  4: 'Штамп времени на доказательства',
  8: 'Архивный штамп времени',
};

/** Returns the name for the `Type` of a time stamp; undefined if it is unknown. */
export const timestampKindName = (type: number): string | undefined => KINDS[type];
