import { readStoredList } from '../../shared/contacts/localContacts';
import { getObjectEntries } from '../../shared/objects';
import type { ContactEntry } from './contactsState';

/** A column of the contacts table, as it is stored. */
export interface ContactColumn {
  readonly id: number;
  /** Position of the column, starting at 1. The list is sorted by it. */
  readonly order: number;
  readonly name: ContactField;
  /** Shown in the dialog where the user chooses columns. The table has shorter headings. */
  readonly title: string;
  readonly checked: boolean;
  /** Always equal to `name`. `readColumns` uses it to recognize stored columns. */
  readonly dataKey: ContactField;
  /** In pixels. If equal to `minWidth`, the column has no fixed width and shares the free space with others. */
  readonly width: number;
  readonly minWidth: number;
}

export type ContactField = keyof ContactEntry &
  (
    | 'name'
    | 'email'
    | 'number'
    | 'cityNumber'
    | 'title'
    | 'organization'
    | 'organizationUnit'
    | 'birthday'
    | 'region'
    | 'city'
    | 'address'
    | 'postIndex'
  );

/** All columns, in their default order. */
const COLUMNS: Readonly<Record<ContactField, readonly [title: string, minWidth: number, checked?: boolean]>> =
  {
    name: ['Имя', 250, true],
    email: ['Электронная почта', 200, true],
    number: ['Мобильный номер телефона', 160],
    cityNumber: ['Городской номер телефона', 160],
    title: ['Должность', 160, true],
    organization: ['Организация', 160],
    organizationUnit: ['Отдел', 160, true],
    birthday: ['Дата рождения', 130],
    region: ['Регион', 130],
    city: ['Город', 130],
    address: ['Адрес', 160],
    postIndex: ['Индекс', 130],
  };

export const DEFAULT_COLUMNS: readonly ContactColumn[] = getObjectEntries(COLUMNS).map(
  ([name, [title, minWidth, checked = false]], index) => ({
    id: index + 1,
    order: index + 1,
    name,
    title,
    checked,
    dataKey: name,
    width: minWidth,
    minWidth,
  }),
);

/**
 * Reads the columns as the user has arranged them, and appends those that are new in this version. Returns undefined if no stored
 * column is known.
 */
export function readColumns(text: string | undefined): readonly ContactColumn[] | undefined {
  const stored = readStoredList<Partial<ContactColumn> | null>(text) ?? [];
  const known = DEFAULT_COLUMNS.flatMap((column) => {
    const one = stored.find((other) => other?.id === column.id && other.dataKey === column.name);
    if (!one) return [];
    const { order = column.order, checked = column.checked, width = 0 } = one;
    return [{ ...column, order, checked, width: Math.max(width, column.minWidth) }];
  });
  if (known.length === 0) return undefined;
  known.sort((a, b) => a.order - b.order);
  const added = DEFAULT_COLUMNS.filter(({ id }) => !known.some((one) => one.id === id));
  return [...known, ...added].map((one, index) => ({ ...one, order: index + 1 }));
}

/** Swaps the positions of two columns, given by their ids. */
export function swapColumns(
  columns: readonly ContactColumn[],
  moved: number,
  target: number,
): readonly ContactColumn[] {
  const orderOf = (id: number) => columns.find((one) => one.id === id)!.order;
  const orders = new Map([
    [moved, orderOf(target)],
    [target, orderOf(moved)],
  ]);
  return columns
    .map((one) => ({ ...one, order: orders.get(one.id) ?? one.order }))
    .sort((a, b) => a.order - b.order);
}

/**
 * Sets the widths that the user has chosen; all other columns share the free space. A chosen width is at least `minWidth` + 1,
 * because `minWidth` itself means that the column has no fixed width.
 */
export const withWidths = (
  columns: readonly ContactColumn[],
  widths: Readonly<Record<string, number>>,
): readonly ContactColumn[] =>
  columns.map((one) => {
    const width = widths[one.name];
    const { minWidth } = one;
    return { ...one, width: width === undefined ? minWidth : Math.max(Math.round(width), minWidth + 1) };
  });

export const widthsOf = (columns: readonly ContactColumn[]): Readonly<Record<string, number>> =>
  Object.fromEntries(
    columns.flatMap(({ name, width, minWidth }) => (width > minWidth ? [[name, width]] : [])),
  );
