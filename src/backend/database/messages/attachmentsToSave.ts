import type { Store } from '../Store';

/** A letter whose attachments a rule saves to a folder. */
export interface AttachmentsToSave {
  readonly id: number;
  readonly previewId: number;
  readonly folder: string;
  readonly idRule: string;
}

/** Notes it before it begins: a silent network drive may outlast the process. Gives the id. */
export const noteAttachmentsToSave = (store: Store, order: Omit<AttachmentsToSave, 'id'>): number =>
  store.run(
    'INSERT INTO AttachmentsToSave (previewId, folder, idRule) VALUES (@previewId, @folder, @idRule)',
    { ...order },
  ).lastInsertRowid;

export const getAttachmentsToSave = (store: Store): AttachmentsToSave[] =>
  store.rows('SELECT id, previewId, folder, idRule FROM AttachmentsToSave ORDER BY id');

export const forgetAttachmentsToSave = (store: Store, id: number): void =>
  void store.run('DELETE FROM AttachmentsToSave WHERE id = ?', id);
