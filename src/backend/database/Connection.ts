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
import { expectOpened } from './openedFile';
import { prepareFile } from './prepareFile';
import { TABLES, createTable } from './schema';
import { openerOf, sealingFunctions } from './sealedColumns';
import { sealWrites } from './sealWrites';
import type { Command, RunResult, Store, Value, Values } from './Store';
import { TABLE_VERSION_CURRENT, getTableVersion } from './versions';

export interface DataBaseOptions {
  readonly file?: string;
  /** Only the main process creates and changes tables; a worker refuses a file that is not up to date. */
  readonly role?: 'main' | 'worker';
  readonly describeCertificate?: Store['describeCertificate'];
  readonly secrets?: Secrets;
  /** How long a statement waits for another process that is writing. */
  readonly busyMs?: number;
}

interface Prepared {
  readonly statement: Sqlite.Statement;
  readonly openRow: ReturnType<typeof openerOf>;
}

/**
 * The library asks for a lock at ever longer intervals, up to 100 ms. Beside a process that writes without a pause it
 * finds the lock taken each time, so it is asked to give up soon and told to try again.
 */
const LIBRARY_WAITS_MS = 2;

/** Statements with a list of values of any length would otherwise pile up. */
const MAX_PREPARED = 500;

/** The library's own words for it; where it has no room for the file beside the log, it speaks of a broken disk. */
const FULL = 'database or disk is full';
const isFull = (error: unknown): boolean => (error as { code?: unknown }).code === 'SQLITE_IOERR_SHMSIZE';

export class Connection implements Store {
  readonly describeCertificate: Store['describeCertificate'];
  journal: Store['journal'] = (record) => console.error(record);
  private readonly secrets: Secrets;
  private readonly prepared = new Map<string, Prepared>();
  private readonly afterwards: (() => void)[] = [];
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
      else expectOpened(file);
      this.connection = new Sqlite(file, { timeout: this.busyMs, fileMustExist: role === 'worker' });
      if (role === 'main') restrictToOwner(file);
      this.setUp(this.connection);
      if (role === 'main') prepareFile(this, this.connection, file);
      else this.expectCurrentVersion();
      // Statements prepared so far know the columns that the tables had before the upgrade.
      this.prepared.clear();
      for (const [name, table] of Object.entries(TABLES))
        if ('temporary' in table) this.connection.exec(createTable(name, table));
      this.connection.pragma(`busy_timeout = ${LIBRARY_WAITS_MS}`);
    } catch (cause) {
      this.close();
      throw cause instanceof OpenError ? cause : new OpenError(file, isFull(cause) ? new Error(FULL) : cause);
    }
  }

  private setUp(connection: Sqlite.Database): void {
    connection.pragma('journal_mode = wal');
    // The library opens an existing file with NORMAL, which may lose the last commits at a power cut.
    connection.pragma('synchronous = full');
    connection.pragma('foreign_keys = on');
    // Plain contents of decrypted attachments lie in temporary tables and must not reach the disk.
    connection.pragma('temp_store = memory');
    // Deleted letters must not stay readable in the file.
    connection.pragma('secure_delete = on');
    for (const [name, seal] of sealingFunctions(this.secrets)) connection.function(name, seal);
    connection.function('what_is_written', { deterministic: true }, letterFingerprint);
    connection.function('is_sealed_source', isSealedSource);
  }

  private expectCurrentVersion(): void {
    const version = getTableVersion(this, true);
    if (version < TABLE_VERSION_CURRENT)
      throw new Error(`schema version ${TABLE_VERSION_CURRENT} expected, got ${version}`);
  }

  /** Ends the connection; everything later fails. */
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
        const { changes, lastInsertRowid } = this.patiently(() => statement.run(...values.map(toBound)));
        return { changes, lastInsertRowid: Number(lastInsertRowid) };
      }
      const commands = command.map((entry) => (typeof entry === 'string' ? { text: entry } : entry));
      // All commands are prepared before the first one runs: a misspelt one leaves the file untouched.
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
      const rows = this.patiently(() => statement.all(...values.map(toBound))) as Record<string, unknown>[];
      return (openRow ? rows.map(openRow) : rows) as R[];
    });
  }

  transaction<T>(work: () => T): T {
    const planned = this.afterwards.length;
    try {
      let hasBegun = false;
      const transaction = this.open.transaction(() => {
        hasBegun = true;
        return work();
      });
      // A plain BEGIN fails at once when another process writes between its reading and its writing.
      return this.patiently(
        () => transaction.immediate(),
        () => !hasBegun,
      );
    } catch (error) {
      // A full disk undoes the outer transactions as well: nothing of what they had planned may happen.
      this.afterwards.length = this.isInTransaction ? planned : 0;
      throw error;
    } finally {
      if (!this.isInTransaction) for (const run of this.afterwards.splice(0)) run();
    }
  }

  afterCommit(work: () => void): void {
    if (this.isInTransaction) this.afterwards.push(work);
    else work();
  }

  /** Tries again while another process holds the lock, until `busyMs` are over. */
  private patiently<T>(run: () => T, mayRepeat = () => !this.isInTransaction): T {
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

  /** The statement goes to the error output, its values never do: they may be secrets. */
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
      openRow: statement.reader ? openerOf(statement.columns(), this.secrets) : undefined,
    };
    const [oldest] = this.prepared.keys();
    if (this.prepared.size >= MAX_PREPARED && oldest !== undefined) this.prepared.delete(oldest);
    this.prepared.set(text, prepared);
    return prepared;
  }
}

/** Backups often come back as files that nobody may change. One that stays so is no database to work with. */
function makeWritable(file: string): void {
  for (const path of [file, `${file}-wal`, `${file}-shm`].filter((one) => existsSync(one))) {
    restrictToOwner(path);
    accessSync(path, constants.R_OK | constants.W_OK);
  }
}

const textOf = (entry: string | Command): string => (typeof entry === 'string' ? entry : entry.text);

/** A list or record of values, or a value alone. */
function toBound(value: Value | Values): unknown {
  if (Array.isArray(value)) return value.map(toCell);
  if (typeof value !== 'object' || value === null || value instanceof Uint8Array || value instanceof Date)
    return toCell(value);
  return Object.fromEntries(Object.entries(value).map(([name, part]) => [name, toCell(part)]));
}

/** The library refuses switches and dates, and would store the number 389 in a text column as "389.0". */
function toCell(value: unknown): unknown {
  if (value === undefined) return null;
  if (typeof value === 'boolean') return value ? 1n : 0n;
  if (Number.isSafeInteger(value)) return BigInt(value as number);
  return value instanceof Date ? value.toISOString() : value;
}
