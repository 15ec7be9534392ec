export const getObjectKeys = <T extends object>(record: T): (keyof T)[] => Object.keys(record) as (keyof T)[];
export const getObjectValues = <T extends object>(record: T): T[keyof T][] => Object.values(record);
export const getObjectEntries = <T extends object>(record: T): [keyof T, T[keyof T]][] =>
  Object.entries(record) as [keyof T, T[keyof T]][];

/** Returns undefined if there is no record. */
export const isObjectEmpty = (record?: object | null): boolean | undefined =>
  record ? Object.keys(record).length === 0 : undefined;

/** Also true if there is no record. Inherited properties count. */
export const objectIsEmpty = (record?: object | null): boolean => {
  for (const _key in record) return false;
  return true;
};
