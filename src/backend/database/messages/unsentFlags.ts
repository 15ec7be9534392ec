import { IN_JSON_LIST } from '../statements';
import type { Store } from '../Store';

/**
 * Flag changes of a letter that its server does not have yet. Until they are sent, the server's values of these flags are
 * outdated.
 */
export interface UnsentFlags {
  readonly previewId: number;
  /** `MessageFlag` bits that were set (`added`) and cleared (`removed`). */
  readonly added: number;
  readonly removed: number;
}

/**
 * Queues changed flags for the server. Call this in the transaction that changes them. Letters without a UID are on no server and
 * are skipped, unless they are being uploaded or moved: then the server gets them with their old flags.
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

/** CROSS JOIN makes SQLite start with `UnsentFlags`, which has only few rows. */
export const getUnsentFlags = (store: Store, accountId: number): UnsentFlags[] =>
  store.rows(
    `SELECT mark.* FROM UnsentFlags AS mark CROSS JOIN Preview AS letter ON letter.id = mark.previewId
     WHERE letter.accountId = ? ORDER BY mark.previewId`,
    accountId,
  );

export const getUnsentFlagsOf = (store: Store, previewIds: readonly number[]): UnsentFlags[] =>
  store.rows(`SELECT * FROM UnsentFlags WHERE previewId ${IN_JSON_LIST}`, JSON.stringify(previewIds));

/** Deletes changes that the server has accepted or refused for good. Keeps changes that were made after `letters` was read. */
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
