import type { ErrorMsg } from '../../types/errors';
import type { PkiItem } from '../../types/pkiItem';

/** Switches are stored as 0 and 1, dates as ISO text, absent values as null. */
export type Value = string | number | bigint | boolean | Date | Uint8Array | null | undefined;

/** Values for "?" marks in their order, or for "@name" marks by name; keys without a mark are passed over. */
export type Values = readonly Value[] | object;

export interface Command {
  readonly text: string;
  readonly values?: Values;
}

export interface RunResult {
  /** Rows changed; for a list of commands, the number of commands. */
  readonly changes: number;
  /** Absent for a list of commands. */
  readonly lastInsertRowid?: number;
}

/** What the query methods are built on: one synchronous connection to the database file. */
export interface Store {
  /** The rows of a query, each a record keyed by column name. Here and in the next two every failure is thrown. */
  rows<R = Record<string, unknown>>(query: string, ...values: (Value | Values)[]): R[];

  /** The first row of a query. */
  row<R = Record<string, unknown>>(query: string, ...values: (Value | Values)[]): R | undefined;

  /** Runs a statement that changes data, or a list of them in one transaction. */
  run(command: string, ...values: (Value | Values)[]): Required<RunResult>;
  run(commands: readonly (string | Command)[]): RunResult;

  /**
   * For callers who would rather go on without an answer: unless `isThrowing` is set, a failure goes to the error
   * output and yields nothing. Inside a transaction it is always thrown, so that half of the work is never kept.
   */
  executeCommand(command: string, isThrowing: true, ...values: (Value | Values)[]): Required<RunResult>;
  executeCommand(
    command: string | readonly (string | Command)[],
    isThrowing?: boolean,
    ...values: (Value | Values)[]
  ): RunResult | undefined;
  executeQuery<R = Record<string, unknown>>(
    query: string,
    isThrowing?: boolean,
    ...values: (Value | Values)[]
  ): R[];

  /**
   * Runs the work as one unit that no other process can write into. Whatever reads in order to write belongs
   * here. Transactions may be nested; the work must not wait for anything.
   */
  transaction<T>(work: () => T): T;

  /**
   * Runs the work when the present transaction is kept, never when it is undone; outside of one at once. For
   * removing files that no row names any more.
   */
  afterCommit(work: () => void): void;

  readonly isInTransaction: boolean;

  /** False after `close`. */
  readonly isOpen: boolean;

  /** Turns the PEM text of a certificate into the record that the interface shows. */
  readonly describeCertificate: (pem: string) => Promise<PkiItem | undefined>;

  /** Takes the record of a failure into the journal; until the process has one, to the error output. */
  readonly journal: (record: ErrorMsg) => void;
}
