import { accessSync, constants, existsSync } from 'node:fs';
import Sqlite from 'better-sqlite3';
import { restrictToOwner } from '../../../platform/files/restrictToOwner';
import { PATH_TO_DB_FILE, PATH_TO_SECRET_KEY } from '../../constants/paths';
import { letterFingerprint } from '../../shared/mail/letterFingerprint';
import { makeDefaultDirsSync } from '../files';
import { makeSecretKey, secretsIn, type Secrets } from '../secrets';
import { isBusy } from './isBusy';
import { isSealedSource } from './messageFiles/isSealedSource';
import { OpenError } from './OpenError';
import { ensureNotReplaced } from './openedFile';
import { prepareFile } from './prepareFile';
import { TABLES, createTable } from './schema';
import { createRowOpener, createSealFunctions } from './sealedColumns';
import { sealWrites } from './sealWrites';
import type { Command, RunResult, Store, Value, Values } from './Store';
import { TABLE_VERSION_CURRENT, getTableVersion } from './versions';

export interface DataBaseOptions {
  readonly file?: string;
  /**
   * `main` creates missing tables and upgrades an older file. `worker` throws if the file is missing, was replaced or is older.
   */
  readonly role?: 'main' | 'worker';
  readonly describeCertificate?: Store['describeCertificate'];
  readonly secrets?: Secrets;
  /** How long a statement waits for another process that is writing. */
  readonly busyMs?: number;
}

interface Prepared {
  readonly statement: Sqlite.Statement;
  readonly openRow: ReturnType<typeof createRowOpener>;
}

/**
 * SQLite polls for the lock at growing intervals of up to 100 ms, and may never get it while another process writes without a
 * pause. So SQLite gives up after this time, and `retryWhileBusy` tries again at once.
 */
const SQLITE_TIMEOUT_MS = 2;

/** Limits the cache of prepared statements, which would keep growing: the SQL text differs from search to search. */
const MAX_PREPARED = 500;

/** SQLite's message for a full disk. If only the `-shm` file does not fit, SQLite reports an I/O error, which this replaces. */
const FULL = 'database or disk is full';
const isFull = (error: unknown): boolean => (error as { code?: unknown }).code === 'SQLITE_IOERR_SHMSIZE';

export class Connection implements Store {
  readonly describeCertificate: Store['describeCertificate'];
  journal: Store['journal'] = (record) => console.error(record);
  private readonly secrets: Secrets;
  private readonly prepared = new Map<string, Prepared>();
  private readonly afterCommitCallbacks: (() => void)[] = [];
  private readonly busyMs: number;
  private connection: Sqlite.Database | undefined;

  constructor({ file = PATH_TO_DB_FILE, role = 'main', ...rest }: DataBaseOptions = {}) {
    this.describeCertificate = rest.describeCertificate ?? (() => Promise.resolve(undefined));
    this.secrets = rest.secrets ?? secretsIn(PATH_TO_SECRET_KEY);
    this.busyMs = rest.busyMs ?? 5000;
    if (role === 'main') {
      makeDefaultDirsSync();
      makeSecretKey();
    }
    try {
      if (role === 'main') makeWritable(file);
      else ensureNotReplaced(file);
      this.connection = new Sqlite(file, { timeout: this.busyMs, fileMustExist: role === 'worker' });
      if (role === 'main') restrictToOwner(file);
      this.setUp(this.connection);
      if (role === 'main') prepareFile(this, this.connection, file);
      else this.expectCurrentVersion();
      // Statements prepared before the upgrade still have the old columns.
      this.prepared.clear();
      for (const [name, table] of Object.entries(TABLES))
        if ('temporary' in table) this.connection.exec(createTable(name, table));
      this.connection.pragma(`busy_timeout = ${SQLITE_TIMEOUT_MS}`);
    } catch (cause) {
      this.close();
      throw cause instanceof OpenError ? cause : new OpenError(file, isFull(cause) ? new Error(FULL) : cause);
    }
  }

  private setUp(connection: Sqlite.Database): void {
    connection.pragma('journal_mode = wal');
    // The default for an existing file is NORMAL, which may lose the last commits in a power cut.
    connection.pragma('synchronous = full');
    connection.pragma('foreign_keys = on');
    // Temporary tables hold decrypted attachments, which must not reach the disk.
    connection.pragma('temp_store = memory');
    // Deleted letters must not stay readable in the file.
    connection.pragma('secure_delete = on');
    for (const [name, seal] of createSealFunctions(this.secrets)) connection.function(name, seal);
    connection.function('what_is_written', { deterministic: true }, letterFingerprint);
    connection.function('is_sealed_source', isSealedSource);
  }

  private expectCurrentVersion(): void {
    const version = getTableVersion(this, true);
    if (version < TABLE_VERSION_CURRENT)
      throw new Error(`schema version ${TABLE_VERSION_CURRENT} expected, got ${version}`);
  }

  close(): void {
    this.prepared.clear();
    this.connection?.close();
    this.connection = undefined;
  }

  get isInTransaction(): boolean {
    return this.connection?.inTransaction ?? false;
  }

  get isOpen(): boolean {
    return this.connection !== undefined;
  }

  rows<R = Record<string, unknown>>(query: string, ...values: (Value | Values)[]): R[] {
    return this.executeQuery<R>(query, true, ...values);
  }

  row<R = Record<string, unknown>>(query: string, ...values: (Value | Values)[]): R | undefined {
    return this.rows<R>(query, ...values)[0];
  }

  run(command: string, ...values: (Value | Values)[]): Required<RunResult>;
  run(commands: readonly (string | Command)[]): RunResult;
  run(command: string | readonly (string | Command)[], ...values: (Value | Values)[]): RunResult {
    return this.executeCommand(command, true, ...values)!;
  }

  executeCommand(command: string, isThrowing: true, ...values: (Value | Values)[]): Required<RunResult>;
  executeCommand(
    command: string | readonly (string | Command)[],
    isThrowing?: boolean,
    ...values: (Value | Values)[]
  ): RunResult | undefined;
  executeCommand(
    command: string | readonly (string | Command)[],
    isThrowing = false,
    ...values: (Value | Values)[]
  ): RunResult | undefined {
    return this.attempt('error  processing request: ', command, isThrowing, undefined, () => {
      if (typeof command === 'string') {
        const { statement } = this.prepare(command);
        const { changes, lastInsertRowid } = this.retryWhileBusy(() => statement.run(...values.map(toBound)));
        return { changes, lastInsertRowid: Number(lastInsertRowid) };
      }
      const commands = command.map((entry) => (typeof entry === 'string' ? { text: entry } : entry));
      // Prepare all commands before the first one runs, so that a syntax error leaves the file unchanged.
      const runs = commands.map(({ text, values: own }) => ({
        statement: this.prepare(text).statement,
        bound: own === undefined ? [] : [toBound(own)],
      }));
      this.transaction(() => runs.forEach(({ statement, bound }) => statement.run(...bound)));
      return { changes: runs.length };
    });
  }

  executeQuery<R = Record<string, unknown>>(
    query: string,
    isThrowing = false,
    ...values: (Value | Values)[]
  ): R[] {
    return this.attempt('error processing query: ', query, isThrowing, [], () => {
      const { statement, openRow } = this.prepare(query);
      const rows = this.retryWhileBusy(() => statement.all(...values.map(toBound))) as Record<
        string,
        unknown
      >[];
      return (openRow ? rows.map(openRow) : rows) as R[];
    });
  }

  transaction<T>(work: () => T): T {
    const planned = this.afterCommitCallbacks.length;
    try {
      let hasBegun = false;
      const transaction = this.open.transaction(() => {
        hasBegun = true;
        return work();
      });
      // IMMEDIATE takes the write lock first. A plain BEGIN fails at once if another process writes between the first read and
      // the first write.
      return this.retryWhileBusy(
        () => transaction.immediate(),
        () => !hasBegun,
      );
    } catch (error) {
      // If the disk is full, SQLite rolls back the outer transactions too, so their `afterCommit` callbacks must not run.
      this.afterCommitCallbacks.length = this.isInTransaction ? planned : 0;
      throw error;
    } finally {
      if (!this.isInTransaction) for (const run of this.afterCommitCallbacks.splice(0)) run();
    }
  }

  afterCommit(work: () => void): void {
    if (this.isInTransaction) this.afterCommitCallbacks.push(work);
    else work();
  }

  /** Retries while another process holds the lock, for at most `busyMs`. */
  private retryWhileBusy<T>(run: () => T, mayRepeat = () => !this.isInTransaction): T {
    const end = performance.now() + this.busyMs;
    for (;;)
      try {
        return run();
      } catch (error) {
        if (!isBusy(error) || !mayRepeat() || performance.now() > end) throw error;
      }
  }

  private get open(): Sqlite.Database {
    if (!this.connection) throw new Error('Database is already closed');
    return this.connection;
  }

  /**
   * Calls `run`. If it fails, logs the statement, but not its values, which may be secrets. Then throws or returns `otherwise`.
   */
  private attempt<T>(
    label: string,
    command: string | readonly (string | Command)[],
    isThrowing: boolean,
    otherwise: T,
    run: () => T,
  ): T {
    try {
      return run();
    } catch (error) {
      const texts = typeof command === 'string' ? command : command.map((entry) => textOf(entry)).join('; ');
      console.error(label);
      console.error(`\t${texts}`);
      console.error(error);
      if (isThrowing || this.isInTransaction) throw error;
      return otherwise;
    }
  }

  private prepare(text: string): Prepared {
    const known = this.prepared.get(text);
    if (known) return known;
    const statement = this.open.prepare(sealWrites(text));
    const prepared = {
      statement,
      openRow: statement.reader ? createRowOpener(statement.columns(), this.secrets) : undefined,
    };
    const [oldest] = this.prepared.keys();
    if (this.prepared.size >= MAX_PREPARED && oldest !== undefined) this.prepared.delete(oldest);
    this.prepared.set(text, prepared);
    return prepared;
  }
}

/** Restored backups are often read-only. Throws if the file cannot be made writable. */
function makeWritable(file: string): void {
  for (const path of [file, `${file}-wal`, `${file}-shm`].filter((one) => existsSync(one))) {
    restrictToOwner(path);
    accessSync(path, constants.R_OK | constants.W_OK);
  }
}

const textOf = (entry: string | Command): string => (typeof entry === 'string' ? entry : entry.text);

/** Converts a single value, a list of values, or a record of named values. */
function toBound(value: Value | Values): unknown {
  if (Array.isArray(value)) return value.map(toCell);
  if (typeof value !== 'object' || value === null || value instanceof Uint8Array || value instanceof Date)
    return toCell(value);
  return Object.fromEntries(Object.entries(value).map(([name, part]) => [name, toCell(part)]));
}

/** `better-sqlite3` cannot bind booleans and dates, and would store the number 389 in a text column as "389.0". */
function toCell(value: unknown): unknown {
  if (value === undefined) return null;
  if (typeof value === 'boolean') return value ? 1n : 0n;
  if (Number.isSafeInteger(value)) return BigInt(value as number);
  return value instanceof Date ? value.toISOString() : value;
}
