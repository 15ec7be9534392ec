/*
 * Turns a range of indexes into elements: a `HeadingRow` where the source holds a `Heading`,
 * otherwise a `TableRow`. Ticks, selection and cursor are reduced to booleans here, so that a
 * change of one row leaves the props of the others equal.
 */
import type { Column } from './column';
import { HeadingRow } from './HeadingRow';
import { Heading, type RowReader, type RowSource } from './rows';
import { TableRow } from './TableRow';

interface TableRowsProps<Row> {
  readonly tableId: string;
  readonly source: RowSource<Row | Heading>;
  readonly rows: RowReader<Row>;
  readonly columns: readonly Column<Row>[];
  readonly first: number;
  readonly last: number;
  readonly hasTicks: boolean;
  readonly tickedIds: ReadonlySet<string>;
  readonly selectedId?: string;
  /** Index of the keyboard cursor. */
  readonly active?: number;
  readonly isTree: boolean;
}

/** Renders the rows from `first` to `last`. */
export function TableRows<Row>(props: TableRowsProps<Row>) {
  const { tableId, source, rows, columns, first, last, hasTicks, tickedIds, selectedId, active, isTree } =
    props;
  const usedKeys = new Set<string>();
  /** Returns the React key of a row, which must be unique even if a list holds the same row twice. */
  const keyOf = (index: number, id = `place ${index}`): string => {
    // If "a" is at 3 and 7, the keys are "a" and "a 7". A row without an id at 5 gets "place 5".
    const key = usedKeys.has(id) ? `${id} ${index}` : id;
    usedKeys.add(key);
    return key;
  };
  // `last` is included: 4 to 6 gives three rows.
  return Array.from({ length: last - first + 1 }, (_, place) => {
    const index = first + place;
    const entry = source.at(index);
    if (entry instanceof Heading)
      return <HeadingRow key={`heading ${index}`} {...entry.content} index={index} />;
    // Undefined if the row has no id yet. Without the checks below, it would equal an undefined
    // `selectedId` and the row would look selected.
    const id = rows.idAt(index);
    return (
      <TableRow
        key={keyOf(index, id)}
        id={`${tableId}${index}`}
        {...{ index, columns, hasTicks }}
        row={entry}
        level={isTree ? rows.levelAt(index) : undefined}
        isOpen={rows.isOpen(index)}
        isTicked={id !== undefined && tickedIds.has(id)}
        isSelected={id !== undefined && id === selectedId}
        isActive={index === active}
      />
    );
  });
}
