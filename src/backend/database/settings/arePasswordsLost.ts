import { MARK, open } from '../../secrets';
import { quoted } from '../schema';
import { SEALED_COLUMNS } from '../sealedColumns';
import type { Store } from '../Store';

/** Some columns hold more than the password, such as a whole profile. */
const SEALED = new RegExp(`${MARK}[\\w-]+`, 'g');

/** Letters come and go by themselves: one of today says nothing about the passwords. */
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

/** Whether passwords are stored here, and the key file opens none of them. */
export function arePasswordsLost(store: Store): boolean {
  const passwords = COLUMNS.flatMap(([table, column]) =>
    // As it is stored: a column alone would be opened on its way.
    store
      .rows<{ text: string }>(
        `SELECT ${column} || '' text FROM ${table} WHERE instr(${column}, '${MARK}') > 0`,
      )
      .flatMap(({ text }) => text.match(SEALED) ?? []),
  );
  return passwords.length > 0 && !passwords.some(opens);
}
