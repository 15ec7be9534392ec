import * as accounts from './accounts';
import * as addressBooks from './addressBooks';
import * as attachments from './attachments';
import { Connection, type DataBaseOptions } from './Connection';
import * as contacts from './contacts';
import * as folders from './folders';
import * as lists from './lists';
import * as mailQueries from './mailQueries';
import * as messages from './messages';
import * as reports from './reports';
import * as search from './search';
import * as settings from './settings';
import type { Store } from './Store';
import * as threads from './threads';
import { getTableVersion, isTableExists, setTableVersion } from './versions';

/**
 * The areas of query methods, nearly all of them folders. Their functions have the store as first parameter, which callers leave
 * out: `getTableVersion(store)` becomes `dataBase.getTableVersion()`.
 */
const AREAS = [
  { getTableVersion, isTableExists, setTableVersion },
  settings,
  folders,
  messages,
  attachments,
  threads,
  reports,
  lists,
  search,
  mailQueries,
  accounts,
  addressBooks,
  contacts,
] as const;

type Methods<Area> = {
  readonly [Name in keyof Area]: Area[Name] extends (store: Store, ...rest: infer Rest) => infer Result
    ? (...rest: Rest) => Result
    : never;
};
type Joined<Areas> = Areas extends readonly [infer Area, ...infer Rest]
  ? Methods<Area> & Joined<Rest>
  : unknown;

function joinMethods() {
  class JoinedConnection extends Connection {}
  for (const [name, method] of AREAS.flatMap((area) =>
    Object.entries<(...values: never[]) => unknown>(area),
  )) {
    if (name in JoinedConnection.prototype)
      throw new Error(`Two areas of the database have a method ${name}`);
    Object.defineProperty(JoinedConnection.prototype, name, {
      configurable: true,
      writable: true,
      value(this: Connection, ...values: never[]) {
        return method(this as never, ...values);
      },
    });
  }
  return JoinedConnection;
}

/** A connection with the query methods of all areas. Each process opens one, and so does the thread that stores new letters. */
export type DataBase = Connection & Joined<typeof AREAS>;

export const DataBase = joinMethods() as new (options?: DataBaseOptions) => DataBase;
