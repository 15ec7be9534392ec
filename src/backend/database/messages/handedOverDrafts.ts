import type { PreviewRow } from '../../../types/messagePreview';
import type { Store } from '../Store';
import { hasGoneOut } from './findMessages';

/**
 * Drafts whose letters are being sent. `isHandedOver` says that a server has the letter, but for its last line, and has not answered
 * for it yet. When the letter has gone out its draft goes, and this mark with it. Of what a killed process has left here, only that
 * may have gone out.
 */
const mark = (store: Store, previewId: number, isHandedOver: number): void =>
  void store.run(
    `INSERT INTO HandedOverDraft (previewId, isHandedOver) SELECT id, @isHandedOver FROM Preview WHERE id = @previewId
     ON CONFLICT DO UPDATE SET isHandedOver = @isHandedOver`,
    { previewId, isHandedOver },
  );

export const beginSending = (store: Store, previewId: number): void => mark(store, previewId, 0);

export const markAsHandedOver = (store: Store, previewId: number): void => mark(store, previewId, 1);

export const endSending = (store: Store, previewId: number): void =>
  void store.run('DELETE FROM HandedOverDraft WHERE previewId = ?', previewId);

/** The letter itself has gone out by now. */
export const noteHiddenCopies = (store: Store, previewId: number, recipients: readonly string[]): void =>
  void store.run(
    `INSERT INTO HiddenCopy (previewId, recipient) SELECT mark.previewId, entry.value
     FROM HandedOverDraft AS mark CROSS JOIN json_each(@recipients) AS entry WHERE mark.previewId = @previewId`,
    { previewId, recipients: JSON.stringify(recipients) },
  );

/** One of them: people who share a mailbox get a copy each. */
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
  /** 1 when its copy lies in the Sent folder: the process has ended just before it removed the draft. */
  readonly hasCopy: number;
  /** Who may lack his hidden copy of a letter that has gone out to the others. */
  readonly lacking: string | null;
}

/**
 * Gives them to whoever tells the user, and forgets them; but for those that this process is sending. Before the start of the
 * program has ended there are none of these: `isStart` gives also those that no server has got.
 */
export const takeCutOff = (store: Store, isStart = false, underWay: Iterable<number> = []): CutOffLetter[] =>
  store.transaction(() => {
    const values = { from: isStart ? 0 : 1, underWay: JSON.stringify([...underWay]) };
    const isCutOff = 'isHandedOver >= @from AND previewId NOT IN (SELECT value FROM json_each(@underWay))';
    const letters = store.rows<CutOffLetter>(
      `SELECT letter.id, letter.subject, mark.isHandedOver, ${hasGoneOut('letter')} AS hasCopy,
         concat_ws(', ', nullif(letter."to", ''), nullif(letter.cc, ''), nullif(letter.bcc, '')) AS recipients,
         (SELECT group_concat(recipient, ', ' ORDER BY rowid) FROM HiddenCopy WHERE previewId = letter.id) AS lacking
       FROM HandedOverDraft AS mark
       CROSS JOIN Preview AS letter ON letter.id = mark.previewId WHERE ${isCutOff} ORDER BY letter.id`,
      values,
    );
    store.run(`DELETE FROM HandedOverDraft WHERE ${isCutOff}`, values);
    return letters;
  });
