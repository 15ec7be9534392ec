import { MARK } from '../../secrets';
import { quoted } from '../schema';
import { SEALED_COLUMNS } from '../sealedColumns';
import { hasRow } from '../statements';
import type { Store } from '../Store';

/** Whether anything stands here that only its key can open. */
export const hasSealedValues = (store: Store): boolean =>
  Object.entries(SEALED_COLUMNS).some(([table, columns]) =>
    Object.keys(columns).some((column) =>
      hasRow(store, `SELECT 1 FROM ${quoted(table)} WHERE instr(${quoted(column)}, '${MARK}') > 0 LIMIT 1`),
    ),
  );
