import { LISTED_FOLDERS } from '../lists/allMail';
import { hasRow, IN_JSON_LIST } from '../statements';
import type { Store } from '../Store';

/** An answer or a forwarded letter that a rule sends. */
export interface RuleReply {
  /** The sending account. */
  readonly accountId: number;
  /** Message-ID of the letter that is answered or forwarded. */
  readonly messageId: string;
  /**
   * `Date` header of that letter, unchanged. The Message-ID alone is not enough, as some devices use one for all their letters.
   */
  readonly sentOn: string;
  readonly recipients: string;
  /** Text of the answer; empty for a forwarded letter. */
  readonly text: string;
}

const IS_SAME = `accountId = @accountId AND messageId = @messageId AND recipients = @recipients AND text = @text`;

/**
 * Rows from older program versions have no `sentOn`. They match unless stored letters with the Message-ID have different dates.
 */
const IS_SAME_DATE = `(sentOn = @sentOn OR sentOn IS NULL AND
  (SELECT count(DISTINCT date) FROM Preview WHERE messageId = @messageId) < 2)`;

/**
 * Whether a rule has sent this before. Rules may see the original letter again: in another folder or account, or when the user
 * applies them to stored letters.
 */
export const isRuleLetterSent = (store: Store, letter: RuleReply): boolean =>
  hasRow(store, `SELECT 1 FROM LetterOfRule WHERE ${IS_SAME} AND ${IS_SAME_DATE}`, letter);

export const noteRuleLetter = (store: Store, letter: RuleReply): void =>
  void store.run(
    `INSERT INTO LetterOfRule (accountId, messageId, sentOn, recipients, text)
     VALUES (@accountId, @messageId, @sentOn, @recipients, @text)`,
    letter,
  );

/** Call this if sending failed, so that the letter can be sent again. */
export const forgetRuleLetter = (store: Store, letter: RuleReply): void =>
  void store.run(`DELETE FROM LetterOfRule WHERE ${IS_SAME} AND sentOn = @sentOn`, letter);

/**
 * SQL condition: rules skip `letter`, as it was in some folder of its account before. `noteRuled` and `recordRemovedForRules` add
 * such letters to `LetterOfRule`, with empty `recipients` and the stored date as `text`.
 */
export const RULES_SKIP = `EXISTS (SELECT 1 FROM LetterOfRule AS note
  WHERE note.messageId = letter.messageId AND note.accountId = letter.accountId AND note.recipients = ''
    AND note.text = coalesce(letter.date, ''))`;

const note = (store: Store, previewIds: readonly number[], condition: string): void =>
  void store.run(
    `INSERT INTO LetterOfRule (accountId, messageId, recipients, text)
     SELECT DISTINCT accountId, messageId, '', coalesce(date, '') FROM Preview AS letter
     WHERE id ${IN_JSON_LIST} AND messageId <> '' AND accountId IN (SELECT id FROM MailAccount)
       AND ${condition} AND NOT ${RULES_SKIP}`,
    JSON.stringify(previewIds),
  );

/** Records that rules have run on letters. If the user moves one back on the server, it is fetched again, and rules skip it. */
export const noteRuled = (store: Store, previewIds: readonly number[]): void =>
  note(store, previewIds, 'true');

/**
 * Records letters before they are deleted: if another program has only moved them, they are fetched again, and rules skip them.
 * Letters on which rules are still to run are not recorded.
 */
export const recordRemovedForRules = (store: Store, previewIds: readonly number[]): void =>
  note(
    store,
    previewIds,
    `folderId IN ${LISTED_FOLDERS} AND id NOT IN (SELECT previewId FROM PreviewForRules)`,
  );
