import type { ErrorMsg } from '../../types/errors';
import type { PkiItem } from '../../types/pkiItem';

/** Booleans are stored as 0 and 1, dates as ISO text, undefined as null. */
export type Value = string | number | bigint | boolean | Date | Uint8Array | null | undefined;

/** Values for "?" placeholders in their order, or for "@name" placeholders by name. Keys without a placeholder are ignored. */
export type Values = readonly Value[] | object;

export interface Command {
  readonly text: string;
  readonly values?: Values;
}

export interface RunResult {
  /** Rows changed; for a list of commands, the number of commands. */
  readonly changes: number;
  /** Undefined for a list of commands. */
  readonly lastInsertRowid?: number;
}

/** A synchronous connection to the database file, which every query method gets as its first parameter. */
export interface Store {
  /** Returns all rows, each a record keyed by column name. `rows`, `row` and `run` throw on every failure. */
  rows<R = Record<string, unknown>>(query: string, ...values: (Value | Values)[]): R[];

  row<R = Record<string, unknown>>(query: string, ...values: (Value | Values)[]): R | undefined;

  /** Runs a statement that changes data, or a list of them in one transaction. */
  run(command: string, ...values: (Value | Values)[]): Required<RunResult>;
  run(commands: readonly (string | Command)[]): RunResult;

  /**
   * `executeCommand` and `executeQuery` log a failure and return undefined or no rows, unless `isThrowing` is set. Inside a
   * transaction they always throw, so that it is never committed in part.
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
   * Runs `work` in a transaction that keeps other processes from writing. Anything that reads a value in order to change it
   * belongs here. Transactions may be nested; `work` must be synchronous.
   */
  transaction<T>(work: () => T): T;

  /**
   * Runs `work` once the transaction is committed, never if it is rolled back. Without a transaction, `work` runs at once. Use
   * this to delete files that no row refers to any more.
   */
  afterCommit(work: () => void): void;

  readonly isInTransaction: boolean;

  readonly isOpen: boolean;

  /** Converts the PEM text of a certificate to the record that the window shows. */
  readonly describeCertificate: (pem: string) => Promise<PkiItem | undefined>;

  /** Writes an error record to the journal, or to the error output until the process has opened the journal. */
  readonly journal: (record: ErrorMsg) => void;
}
