/** A table: its columns with their declarations, in the order of a new file. */
export interface Table {
  readonly columns: Readonly<Record<string, string>>;
  /** Index names with their columns, each with an optional direction. */
  readonly indexes?: Readonly<Record<string, readonly string[] | PartialIndex>>;
  /** A temporary table in the memory of one connection. */
  readonly temporary?: true;
}

/**
 * An index of some rows only. SQLite uses it only for statements that contain the same condition. For "x IS NOT NULL", any
 * comparison with x will do.
 */
export interface PartialIndex {
  readonly columns: readonly string[];
  readonly where: string;
}

export type Tables = Readonly<Record<string, Table>>;

/** Puts a name in quotation marks, because names such as `from`, `to` and `Group` are also SQL keywords. */
export const quoted = (name: string): string => `"${name.replaceAll('"', '""')}"`;

export function createTable(name: string, { columns, temporary }: Table): string {
  const lines = Object.entries(columns).map(([column, declaration]) => `${quoted(column)} ${declaration}`);
  return `CREATE ${temporary ? 'TEMP ' : ''}TABLE IF NOT EXISTS ${quoted(name)} (${lines.join(', ')})`;
}

export const createIndexes = (name: string, { indexes = {} }: Table): string[] =>
  Object.entries(indexes).map(([index, declared]) => {
    const { columns, where } = 'where' in declared ? declared : { columns: declared, where: undefined };
    const parts = columns.map((column) => column.replace(/^\w+/, quoted));
    const create = `CREATE INDEX IF NOT EXISTS ${quoted(index)} ON ${quoted(name)} (${parts.join(', ')})`;
    return where ? `${create} WHERE ${where}` : create;
  });
