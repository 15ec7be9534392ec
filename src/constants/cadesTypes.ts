/**
 * Numbers the CAdES signature types and gives their display names.
 */
export const CadesType = { ctCadesXLT1: 1, ctCadesT: 2, ctCadesA: 3 } as const;
export type CadesType = (typeof CadesType)[keyof typeof CadesType];

const NAMES: Readonly<Record<number, string>> = {
  [CadesType.ctCadesXLT1]: 'CAdES-X Long Type 1',
  [CadesType.ctCadesT]: 'CAdES-T',
  [CadesType.ctCadesA]: 'CAdES-A',
};

/**
 * Undefined, 0 and unknown numbers such as 4 all give 'CAdES-BES'.
 */
export const cadesTypeNameByValue = (type?: number): string => NAMES[type ?? 0] ?? 'CAdES-BES';
