import { LISTED_FOLDERS } from '../lists/allMail';
import { hasRow, LISTED } from '../statements';
import type { Store } from '../Store';

/** A letter that a rule writes. */
export interface LetterOfRule {
  /** Who sends it. */
  readonly accountId: number;
  /** The Message-ID of the letter that it answers or passes on. */
  readonly messageId: string;
  /** The date of that letter as it stands there: some machines give all of theirs one Message-ID. */
  readonly sentOn: string;
  readonly recipients: string;
  /** What the rule says in it. */
  readonly text: string;
}

const IS_SAME = `accountId = @accountId AND messageId = @messageId AND recipients = @recipients AND text = @text`;

/** Earlier notes have no date. They count as long as all stored letters of the Message-ID may be one. */
const IS_SAME_DATE = `(sentOn = @sentOn OR sentOn IS NULL AND
  (SELECT count(DISTINCT date) FROM Preview WHERE messageId = @messageId) < 2)`;

/**
 * Whether a letter has gone out. The letter that it is about may come again: in another folder, to another account, or because its
 * rule is applied anew.
 */
export const isRuleLetterSent = (store: Store, letter: LetterOfRule): boolean =>
  hasRow(store, `SELECT 1 FROM LetterOfRule WHERE ${IS_SAME} AND ${IS_SAME_DATE}`, letter);

export const noteRuleLetter = (store: Store, letter: LetterOfRule): void =>
  void store.run(
    `INSERT INTO LetterOfRule (accountId, messageId, sentOn, recipients, text)
     VALUES (@accountId, @messageId, @sentOn, @recipients, @text)`,
    letter,
  );

/** It has not gone out, and may be tried again. */
export const forgetRuleLetter = (store: Store, letter: LetterOfRule): void =>
  void store.run(`DELETE FROM LetterOfRule WHERE ${IS_SAME} AND sentOn = @sentOn`, letter);

/**
 * Whether a `letter` has been here before, in any folder of its account. Notes of that stand among those of letters that rules
 * have written: they have no recipients, and the stored date for their text.
 */
export const WAS_HERE = `EXISTS (SELECT 1 FROM LetterOfRule AS note
  WHERE note.messageId = letter.messageId AND note.accountId = letter.accountId AND note.recipients = ''
    AND note.text = coalesce(letter.date, ''))`;

const note = (store: Store, previewIds: readonly number[], condition: string): void =>
  void store.run(
    `INSERT INTO LetterOfRule (accountId, messageId, recipients, text)
     SELECT DISTINCT accountId, messageId, '', coalesce(date, '') FROM Preview AS letter
     WHERE id ${LISTED} AND messageId <> '' AND accountId IN (SELECT id FROM MailAccount)
       AND ${condition} AND NOT ${WAS_HERE}`,
    JSON.stringify(previewIds),
  );

/** Notes letters that rules have gone through: the user may take one back from where they have put it. */
export const noteRuled = (store: Store, previewIds: readonly number[]): void =>
  note(store, previewIds, 'true');

/**
 * Notes letters that leave the store: another program may only have put them elsewhere, and they come again. Those on which
 * rules have still to run do not count.
 */
export const noteRemoved = (store: Store, previewIds: readonly number[]): void =>
  note(
    store,
    previewIds,
    `folderId IN ${LISTED_FOLDERS} AND id NOT IN (SELECT previewId FROM PreviewForRules)`,
  );
