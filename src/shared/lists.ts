import { objectIsEmpty } from './objects';

/** True for a list with at least one element and no empty record among them. */
export const isNotEmptyArray = (value: unknown): boolean =>
  Array.isArray(value) &&
  value.length > 0 &&
  value.every((element) => !(element instanceof Object) || !objectIsEmpty(element));

/** For `filter`: keeps the first occurrence of each value. */
export const isUniqueValueInArray = <T>(value: T, index: number, list: readonly T[]): boolean =>
  list.indexOf(value) === index;

/** Returns one record for each value of `key`: the last one, in the place of the first. */
export function getArrayOfObjectsWithUniqueKey<T, K extends keyof T>(key: K, list: readonly T[]): T[] {
  return [...new Map(list.map((record) => [record[key], record])).values()];
}

/** Groups records by key. Keys are in the order of their first record. */
export function groupByKey<T, K>(list: Iterable<T>, keyOf: (record: T) => K): Map<K, T[]> {
  const groups = new Map<K, T[]>();
  for (const record of list) {
    const key = keyOf(record);
    const group = groups.get(key);
    if (group) group.push(record);
    else groups.set(key, [record]);
  }
  return groups;
}

const russian = new Intl.Collator('ru', { sensitivity: 'base', numeric: true });

const isMissing = (value: unknown): boolean => value === undefined || value === null;

/**
 * Compares two values of the same type; texts in Russian order. Missing values come first. Values of different types count as
 * equal.
 */
function compareValues(a: unknown, b: unknown): number {
  if (isMissing(a) || isMissing(b)) return Number(isMissing(b)) - Number(isMissing(a));
  if (typeof a === 'number' && typeof b === 'number') return Number.isNaN(a - b) ? 0 : a - b;
  if (a instanceof Date && b instanceof Date) return a.getTime() - b.getTime();
  return typeof a === 'string' && typeof b === 'string' ? russian.compare(a, b) : 0;
}

/** Returns a sorted copy. "DESC" reverses the ascending result, and so also the order of equal rows. */
export function sortList<T>({
  sortBy,
  sortDirection,
  data,
}: {
  readonly sortBy: keyof T;
  readonly sortDirection: 'ASC' | 'DESC';
  readonly data: readonly T[];
}): T[] {
  const sorted = [...data].sort((a, b) => compareValues(a[sortBy], b[sortBy]));
  return sortDirection === 'DESC' ? sorted.reverse() : sorted;
}

/** Returns the fulfilled values, and passes the reasons of all rejections to `dispatchErrorMsg` in one call. */
export function handlePromiseAllSettledResults<T, E>(
  results: readonly PromiseSettledResult<T>[],
  dispatchErrorMsg: (reasons: E[]) => void,
): T[] {
  const reasons = results.flatMap((result) => (result.status === 'rejected' ? [result.reason as E] : []));
  if (reasons.length > 0) dispatchErrorMsg(reasons);
  return results.flatMap((result) => (result.status === 'fulfilled' ? [result.value] : []));
}
