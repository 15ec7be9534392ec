import type { PreviewRow } from '../../../types/messagePreview';
import type { Store } from '../Store';
import { wasSent } from './findMessages';

/**
 * Marks a draft whose letter is being sent. `isHandedOver` is 1 once the server has all but the last line of the letter: if the
 * process ends then, the letter may have been sent.
 */
const mark = (store: Store, previewId: number, isHandedOver: number): void =>
  void store.run(
    `INSERT INTO HandedOverDraft (previewId, isHandedOver) SELECT id, @isHandedOver FROM Preview WHERE id = @previewId
     ON CONFLICT DO UPDATE SET isHandedOver = @isHandedOver`,
    { previewId, isHandedOver },
  );

export const beginSending = (store: Store, previewId: number): void => mark(store, previewId, 0);

export const markAsSubmitted = (store: Store, previewId: number): void => mark(store, previewId, 1);

export const endSending = (store: Store, previewId: number): void =>
  void store.run('DELETE FROM HandedOverDraft WHERE previewId = ?', previewId);

/** Stores who is still to get a hidden (Bcc) copy. Call this after the letter itself is sent. */
export const noteHiddenCopies = (store: Store, previewId: number, recipients: readonly string[]): void =>
  void store.run(
    `INSERT INTO HiddenCopy (previewId, recipient) SELECT mark.previewId, entry.value
     FROM HandedOverDraft AS mark CROSS JOIN json_each(@recipients) AS entry WHERE mark.previewId = @previewId`,
    { previewId, recipients: JSON.stringify(recipients) },
  );

/** Deletes only one row for the address: people who share a mailbox get a copy each. */
export const forgetHiddenCopy = (store: Store, previewId: number, recipient: string): void =>
  void store.run(
    `DELETE FROM HiddenCopy WHERE rowid = (
       SELECT min(rowid) FROM HiddenCopy WHERE previewId = ? AND recipient = ?)`,
    previewId,
    recipient,
  );

interface CutOffLetter extends Pick<PreviewRow, 'id' | 'subject'> {
  readonly recipients: string;
  readonly isHandedOver: number;
  /** 1 if the Sent folder has a copy: the process ended just before it deleted the draft. */
  readonly hasCopy: number;
  /** Addresses that may lack their hidden (Bcc) copy, joined with ", "; null if none. */
  readonly lacking: string | null;
}

/**
 * Returns the letters that a killed process was sending, and deletes their marks. Skips `underWay`, the drafts that this process
 * is sending. `isStart` also returns letters that no server has got. Set it only at program start, when no letter is being sent.
 */
export const takeInterruptedSends = (
  store: Store,
  isStart = false,
  underWay: Iterable<number> = [],
): CutOffLetter[] =>
  store.transaction(() => {
    const values = { from: isStart ? 0 : 1, underWay: JSON.stringify([...underWay]) };
    const isCutOff = 'isHandedOver >= @from AND previewId NOT IN (SELECT value FROM json_each(@underWay))';
    const letters = store.rows<CutOffLetter>(
      `SELECT letter.id, letter.subject, mark.isHandedOver, ${wasSent('letter')} AS hasCopy,
         concat_ws(', ', nullif(letter."to", ''), nullif(letter.cc, ''), nullif(letter.bcc, '')) AS recipients,
         (SELECT group_concat(recipient, ', ' ORDER BY rowid) FROM HiddenCopy WHERE previewId = letter.id) AS lacking
       FROM HandedOverDraft AS mark
       CROSS JOIN Preview AS letter ON letter.id = mark.previewId WHERE ${isCutOff} ORDER BY letter.id`,
      values,
    );
    store.run(`DELETE FROM HandedOverDraft WHERE ${isCutOff}`, values);
    return letters;
  });
