import type { Store } from '../Store';

/** Queued job of a rule: save the attachments of a letter. */
export interface AttachmentsToSave {
  readonly id: number;
  readonly previewId: number;
  /** Target folder of the rule when the job was queued. */
  readonly folder: string;
  readonly idRule: string;
  /** 1 if a process may have saved some of the attachments before it was killed. */
  readonly isBegun: number;
}

export const noteAttachmentsToSave = (store: Store, job: Omit<AttachmentsToSave, 'id'>): void =>
  void store.run(
    `INSERT INTO AttachmentsToSave (previewId, folder, idRule, isBegun)
     VALUES (@previewId, @folder, @idRule, @isBegun)`,
    { ...job },
  );

export const getFoldersToSaveTo = (store: Store): string[] =>
  store.rows<{ folder: string }>('SELECT DISTINCT folder FROM AttachmentsToSave').map(({ folder }) => folder);

/** Returns the oldest job for a folder. */
export const getAttachmentsToSave = (store: Store, folder: string): AttachmentsToSave | undefined =>
  store.row('SELECT * FROM AttachmentsToSave WHERE folder = ? ORDER BY id LIMIT 1', folder);

/** Compares `previewId` too: a job is deleted with its letter, and SQLite may then reuse its id. */
const IS_SAME = 'id = @id AND previewId = @previewId';

export const beginAttachmentsToSave = (store: Store, { id, previewId }: AttachmentsToSave): void =>
  void store.run(`UPDATE AttachmentsToSave SET isBegun = 1 WHERE ${IS_SAME}`, { id, previewId });

export const forgetAttachmentsToSave = (store: Store, { id, previewId }: AttachmentsToSave): void =>
  void store.run(`DELETE FROM AttachmentsToSave WHERE ${IS_SAME}`, { id, previewId });
