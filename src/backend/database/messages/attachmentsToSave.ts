import type { Store } from '../Store';

/** An order of a rule: a letter whose attachments are to be saved. */
export interface AttachmentsToSave {
  readonly id: number;
  readonly previewId: number;
  /** The rule's folder when the order was made. */
  readonly folder: string;
  readonly idRule: string;
  /** 1 if a process may have saved some of the attachments before it was killed. */
  readonly isBegun: number;
}

export const noteAttachmentsToSave = (store: Store, order: Omit<AttachmentsToSave, 'id'>): void =>
  void store.run(
    `INSERT INTO AttachmentsToSave (previewId, folder, idRule, isBegun)
     VALUES (@previewId, @folder, @idRule, @isBegun)`,
    { ...order },
  );

export const getFoldersToSaveTo = (store: Store): string[] =>
  store.rows<{ folder: string }>('SELECT DISTINCT folder FROM AttachmentsToSave').map(({ folder }) => folder);

/** The oldest order for a folder. */
export const getAttachmentsToSave = (store: Store, folder: string): AttachmentsToSave | undefined =>
  store.row('SELECT * FROM AttachmentsToSave WHERE folder = ? ORDER BY id LIMIT 1', folder);

/** An order is deleted with its letter, and the next one may get its id. */
const IS_SAME = 'id = @id AND previewId = @previewId';

export const beginAttachmentsToSave = (store: Store, { id, previewId }: AttachmentsToSave): void =>
  void store.run(`UPDATE AttachmentsToSave SET isBegun = 1 WHERE ${IS_SAME}`, { id, previewId });

export const forgetAttachmentsToSave = (store: Store, { id, previewId }: AttachmentsToSave): void =>
  void store.run(`DELETE FROM AttachmentsToSave WHERE ${IS_SAME}`, { id, previewId });
