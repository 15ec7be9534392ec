import { SEALED_PREFIX, open } from '../../secrets';
import { quoted } from '../schema';
import { SEALED_COLUMNS } from '../sealedColumns';
import type { Store } from '../Store';

/** Matches each sealed value, because some columns hold more text than a password, such as a whole profile. */
const SEALED = new RegExp(`${SEALED_PREFIX}[\\w-]+`, 'g');

/** Unfinished letters are left out: those sealed with a new key file would hide that the passwords are lost. */
const COLUMNS = Object.entries(SEALED_COLUMNS)
  .filter(([table]) => !table.startsWith('unfinished'))
  .flatMap(([table, columns]) => Object.keys(columns).map((column) => [quoted(table), quoted(column)]));

function opens(sealed: string): boolean {
  try {
    open(sealed);
    return true;
  } catch {
    return false;
  }
}

/** Whether passwords are stored, but the key file cannot open any of them. */
export function arePasswordsLost(store: Store): boolean {
  const passwords = COLUMNS.flatMap(([table, column]) =>
    // `|| ''` keeps the text sealed: the connection only opens values that are selected as a column, not as an expression.
    store
      .rows<{ text: string }>(
        `SELECT ${column} || '' text FROM ${table} WHERE instr(${column}, '${SEALED_PREFIX}') > 0`,
      )
      .flatMap(({ text }) => text.match(SEALED) ?? []),
  );
  return passwords.length > 0 && !passwords.some(opens);
}
