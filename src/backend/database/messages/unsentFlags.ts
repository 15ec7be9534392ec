import { LISTED } from '../statements';
import type { Store } from '../Store';

/** Flags that were changed here and that the server has still to get. Until then its own say nothing about them. */
export interface UnsentFlags {
  readonly previewId: number;
  /** Bits that were set, and bits that were cleared. */
  readonly added: number;
  readonly removed: number;
}

/**
 * To be called with each change of a letter's flags, within its transaction. Letters without a number are only here, unless they are
 * just on their way to a server, which gets them with the flags that they had.
 */
export function noteUnsentFlags(store: Store, previewId: number, old: number, flags: number): void {
  const bits = { previewId, added: flags & ~old, removed: old & ~flags };
  store.run(
    `INSERT INTO UnsentFlags (previewId, added, removed)
     SELECT id, @added, @removed FROM Preview WHERE id = @previewId AND (UID > 0 OR EXISTS (
       SELECT 1 FROM UnsettledPreview AS mark WHERE mark.previewId = Preview.id AND movingTo IS NOT NULL))
     ON CONFLICT (previewId) DO UPDATE SET
       added = (added | excluded.added) & ~excluded.removed, removed = (removed | excluded.removed) & ~excluded.added`,
    bits,
  );
}

/** Read by CROSS JOIN, the few marks first: the database cannot know how few there are. */
export const getUnsentFlags = (store: Store, accountId: number): UnsentFlags[] =>
  store.rows(
    `SELECT mark.* FROM UnsentFlags AS mark CROSS JOIN Preview AS letter ON letter.id = mark.previewId
     WHERE letter.accountId = ? ORDER BY mark.previewId`,
    accountId,
  );

export const getUnsentFlagsOf = (store: Store, previewIds: readonly number[]): UnsentFlags[] =>
  store.rows(`SELECT * FROM UnsentFlags WHERE previewId ${LISTED}`, JSON.stringify(previewIds));

/** The server has them, or will never take them. What was changed since stays. */
export function forgetUnsentFlags(store: Store, letters: readonly UnsentFlags[]): void {
  store.transaction(() =>
    letters.forEach((letter) =>
      store.run(
        'DELETE FROM UnsentFlags WHERE previewId = @previewId AND added = @added AND removed = @removed',
        letter,
      ),
    ),
  );
}
