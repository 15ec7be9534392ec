import { IS_DUE } from '../statements';
import type { Store } from '../Store';

/** A letter that a rule is still to answer or to pass on: a server did not take that. */
export interface LetterToWrite {
  readonly previewId: number;
  /** The account that the rule belongs to. The letter may stand in another one by now. */
  readonly accountId: number;
  readonly idRule: string;
}

const IS_SAME = 'previewId = @previewId AND accountId = @accountId AND idRule = @idRule';

/** Puts it off, also when it was put off before. */
export const writeLater = (store: Store, letter: LetterToWrite, delayMs: number): void =>
  store.transaction(() => {
    const times = { ...letter, now: Date.now(), notBefore: Date.now() + delayMs };
    if (store.run(`UPDATE LetterToWrite SET notBefore = @notBefore WHERE ${IS_SAME}`, times).changes > 0)
      return;
    store.run(
      `INSERT INTO LetterToWrite (previewId, accountId, idRule, since, notBefore)
       VALUES (@previewId, @accountId, @idRule, @now, @notBefore)`,
      times,
    );
  });

/** Those whose time has come, and since when they have been waiting. */
export const getLettersToWrite = (
  store: Store,
  accountId: number,
): (LetterToWrite & { readonly since: number })[] =>
  store.rows(
    `SELECT previewId, accountId, idRule, since FROM LetterToWrite
     WHERE accountId = @accountId AND ${IS_DUE}`,
    { accountId, now: Date.now() },
  );

export const forgetLetterToWrite = (store: Store, letter: LetterToWrite): void =>
  void store.run(`DELETE FROM LetterToWrite WHERE ${IS_SAME}`, { ...letter });
