import type { PreviewRow } from '../../../types/messagePreview';
import type { Store } from '../Store';

/**
 * Drafts whose letters a server has, but for their last line, and has not answered for yet. When the letter has gone out its draft
 * goes, and this mark with it. What a killed process has left here may have gone out.
 */
export function markAsHandedOver(store: Store, previewId: number): void {
  store.run(
    'INSERT INTO HandedOverDraft (previewId) SELECT id FROM Preview WHERE id = ? ON CONFLICT DO NOTHING',
    previewId,
  );
}

export const endHandingOver = (store: Store, previewId: number): void =>
  void store.run('DELETE FROM HandedOverDraft WHERE previewId = ?', previewId);

/** Gives them to whoever tells the user, and forgets them. */
export const takeHandedOver = (store: Store): Pick<PreviewRow, 'subject' | 'to'>[] =>
  store.transaction(() => {
    const letters = store.rows<Pick<PreviewRow, 'subject' | 'to'>>(
      `SELECT letter.subject, letter."to" FROM HandedOverDraft AS mark
       CROSS JOIN Preview AS letter ON letter.id = mark.previewId ORDER BY letter.id`,
    );
    store.run('DELETE FROM HandedOverDraft');
    return letters;
  });
