import type { Store } from './Store';

/**
 * The statements with which the tables, triggers and indexes of the file were created. Names are not enough to recognise them,
 * because an earlier version may have declared them differently.
 */
export class StoredStatements {
  readonly #statements: ReadonlySet<string>;

  constructor(store: Store) {
    const stored = store.rows<{ sql: string }>('SELECT sql FROM sqlite_master WHERE sql IS NOT NULL');
    this.#statements = new Set(stored.map(({ sql }) => inOneLine(sql)));
  }

  has(statement: string): boolean {
    return this.#statements.has(inOneLine(statement.replace(' IF NOT EXISTS', '')));
  }
}

const inOneLine = (sql: string): string => sql.replace(/\s+/g, ' ').trim();

/** Trigger names, each with the rest of its CREATE TRIGGER statement. */
export type Triggers = Readonly<Record<string, string>>;

const createTrigger = ([name, declaration]: [string, string]) => `CREATE TRIGGER ${name} ${declaration}`;

export function hasTriggers(store: Store, triggers: Triggers): boolean {
  const stored = new StoredStatements(store);
  return Object.entries(triggers).every((trigger) => stored.has(createTrigger(trigger)));
}

export function dropTriggers(store: Store, triggers: Triggers): void {
  for (const name of Object.keys(triggers)) store.run(`DROP TRIGGER IF EXISTS ${name}`);
}

export function renewTriggers(store: Store, triggers: Triggers): void {
  dropTriggers(store, triggers);
  for (const trigger of Object.entries(triggers)) store.run(createTrigger(trigger));
}
