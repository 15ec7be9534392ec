/**
 * Maps the number of a time stamp type to its label; unlisted numbers give `undefined`.
 */
const KINDS: Readonly<Record<number, string>> = {
  1: 'Штамп времени на данные',
  2: 'Штамп времени на подпись',
  4: 'Штамп времени на доказательства',
  8: 'Архивный штамп времени',
};

export const timestampKindName = (type: number): string | undefined => KINDS[type];
