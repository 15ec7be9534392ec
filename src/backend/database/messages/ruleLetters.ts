import { hasRow } from '../statements';
import type { Store } from '../Store';

/** A letter that a rule writes. */
export interface LetterOfRule {
  /** Who sends it. */
  readonly accountId: number;
  /** The Message-ID of the letter that it answers or passes on. */
  readonly messageId: string;
  readonly recipients: string;
  /** What the rule says in it. */
  readonly text: string;
}

const IS_SAME = `accountId = @accountId AND messageId = @messageId AND recipients = @recipients AND text = @text`;

/**
 * Notes that a letter goes out; false when it has gone before. The letter that it is about may come again: in another folder,
 * to another account, or because its rule is applied anew.
 */
export const beginRuleLetter = (store: Store, letter: LetterOfRule): boolean =>
  store.transaction(() => {
    if (hasRow(store, `SELECT 1 FROM LetterOfRule WHERE ${IS_SAME}`, letter)) return false;
    store.run(
      `INSERT INTO LetterOfRule (accountId, messageId, recipients, text)
       VALUES (@accountId, @messageId, @recipients, @text)`,
      letter,
    );
    return true;
  });

/** It has not gone out, and may be tried again. */
export const forgetRuleLetter = (store: Store, letter: LetterOfRule): void =>
  void store.run(`DELETE FROM LetterOfRule WHERE ${IS_SAME}`, letter);
