import { IS_DUE } from '../statements';
import type { Store } from '../Store';

/** A letter that a rule is still to answer and to pass on, or to move: a server did not take that. */
export interface LetterToWrite {
  readonly previewId: number;
  /** The account that the rule belongs to. The letter may stand in another one by now. */
  readonly accountId: number;
  readonly idRule: string;
  /** Only of a letter that is to be moved: where it stood. */
  readonly fromFolder?: number | null;
}

type Waiting = LetterToWrite & { readonly since: number };

const IS_SAME = `previewId = @previewId AND accountId = @accountId AND idRule = @idRule AND fromFolder IS @fromFolder`;

const named = ({ fromFolder = null, ...letter }: LetterToWrite) => ({ ...letter, fromFolder });

/** Puts it off, also when it was put off before. */
export const writeLater = (store: Store, letter: LetterToWrite, delayMs: number): void =>
  store.transaction(() => {
    const times = { ...named(letter), now: Date.now(), notBefore: Date.now() + delayMs };
    if (store.run(`UPDATE LetterToWrite SET notBefore = @notBefore WHERE ${IS_SAME}`, times).changes > 0)
      return;
    store.run(
      `INSERT INTO LetterToWrite (previewId, accountId, idRule, since, notBefore, fromFolder)
       VALUES (@previewId, @accountId, @idRule, @now, @notBefore, @fromFolder)`,
      times,
    );
  });

const find = (store: Store, accountId: number, condition: string): Waiting[] =>
  store.rows(
    `SELECT previewId, accountId, idRule, since, fromFolder FROM LetterToWrite
     WHERE accountId = @accountId AND ${condition} AND ${IS_DUE} ORDER BY id`,
    { accountId, now: Date.now() },
  );

/** Those to answer and to pass on whose time has come, and since when they have been waiting. */
export const getLettersToWrite = (store: Store, accountId: number): Waiting[] =>
  find(store, accountId, 'fromFolder IS NULL');

/** The same of those to move. */
export const getLettersToMove = (store: Store, accountId: number): Waiting[] =>
  find(store, accountId, 'fromFolder IS NOT NULL');

export const forgetLetterToWrite = (store: Store, letter: LetterToWrite): void =>
  void store.run(`DELETE FROM LetterToWrite WHERE ${IS_SAME}`, named(letter));
