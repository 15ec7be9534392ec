export const getObjectKeys = <T extends object>(record: T): (keyof T)[] => Object.keys(record) as (keyof T)[];
export const getObjectValues = <T extends object>(record: T): T[keyof T][] => Object.values(record);
export const getObjectEntries = <T extends object>(record: T): [keyof T, T[keyof T]][] =>
  Object.entries(record) as [keyof T, T[keyof T]][];

/** No value, which counts as false, for an absent record. */
export const isObjectEmpty = (record?: object | null): boolean | undefined =>
  record ? Object.keys(record).length === 0 : undefined;

export const objectIsEmpty = (record?: object | null): boolean => {
  for (const _key in record) return false;
  return true;
};

/** True for a list with at least one element and no empty record among them. */
export const isNotEmptyArray = (value: unknown): boolean =>
  Array.isArray(value) &&
  value.length > 0 &&
  value.every((element) => !(element instanceof Object) || !objectIsEmpty(element));

/** A filter that keeps first occurrences. */
export const isUniqueValueInArray = <T>(value: T, index: number, list: readonly T[]): boolean =>
  list.indexOf(value) === index;

/** One record for each value of `key`: the last one, at the place of the first. */
export function getArrayOfObjectsWithUniqueKey<T, K extends keyof T>(key: K, list: readonly T[]): T[] {
  return [...new Map(list.map((record) => [record[key], record])).values()];
}

const russian = new Intl.Collator('ru', { sensitivity: 'base', numeric: true });

/** Numbers by value, times by time, texts in Russian order; any other pair keeps its order. */
function compareValues(a: unknown, b: unknown): number {
  if (typeof a === 'number' && typeof b === 'number') return Number.isNaN(a - b) ? 0 : a - b;
  if (a instanceof Date && b instanceof Date) return a.getTime() - b.getTime();
  return typeof a === 'string' && typeof b === 'string' ? russian.compare(a, b) : 0;
}

/** A sorted copy; "DESC" turns the ascending result round as a whole, equal rows included. */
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

/** A match on a level wins over any deeper one. */
export function findNodeInTree<T extends { readonly id: unknown; readonly children?: readonly T[] }>(
  nodes: readonly T[] | undefined,
  id: T['id'],
): T | undefined {
  const found = nodes?.find((node) => node.id === id);
  if (found) return found;
  for (const node of nodes ?? []) {
    const deeper = findNodeInTree(node.children, id);
    if (deeper) return deeper;
  }
  return undefined;
}

type FoldersByAccount<F> = Readonly<Record<string, readonly F[]>>;

export const getFolderById = <F extends { readonly id: unknown }>(
  folders: FoldersByAccount<F>,
  id: F['id'],
): F | undefined =>
  Object.values(folders)
    .flat()
    .find((folder) => folder.id === id);

export function getAccountIdByFolderId<F extends { readonly id: unknown }>(
  folders: FoldersByAccount<F>,
  id: F['id'],
): number | null {
  const entry = Object.entries(folders).find(([, list]) => list.some((folder) => folder.id === id));
  return entry ? Number.parseInt(entry[0], 10) : null;
}

/** Hands all reasons on in one call and gives the values that were fulfilled. */
export function handlePromiseAllSettledResults<T, E>(
  results: readonly PromiseSettledResult<T>[],
  dispatchErrorMsg: (reasons: E[]) => void,
): T[] {
  const reasons = results.flatMap((result) => (result.status === 'rejected' ? [result.reason as E] : []));
  if (reasons.length > 0) dispatchErrorMsg(reasons);
  return results.flatMap((result) => (result.status === 'fulfilled' ? [result.value] : []));
}

/**
 * The value of the attribute `name` in a parsed XML document (attributes under "$").
 * Among the elements of one record the last one with the attribute wins; deeper ones count while none was found.
 */
export function findXMLObjectKeyValue(name: string, tree: object): string | undefined {
  let found: string | undefined;
  for (const element of Object.values(tree) as unknown[]) {
    if (typeof element !== 'object' || element === null) continue;
    const { $: attributes = {} } = element as { readonly $?: Readonly<Record<string, string>> };
    if (Object.hasOwn(attributes, name) && attributes[name]) found = attributes[name];
    else found ??= findXMLObjectKeyValue(name, element);
  }
  return found;
}

export type TitleValidity = 'valid' | 'notFilled' | 'repeated';

export function checkTitleValidity(title: string, otherTitles: readonly string[] = []): TitleValidity {
  if (!title) return 'notFilled';
  return otherTitles.includes(title) ? 'repeated' : 'valid';
}
