import type { PreviewRow } from '../../../types/messagePreview';
import type { Store } from '../Store';

interface Links {
  readonly table: 'ThreadByFolder' | 'ThreadByContact';
  readonly column: 'folderId' | 'contactEmail';
  /** What the thread's letters name now. */
  readonly actual: readonly (string | number)[];
}

function renewLinks(store: Store, threadId: number, { table, column, actual }: Links): void {
  const saved = store
    .executeQuery<{ value: string | number }>(
      `SELECT ${column} AS value FROM ${table} WHERE threadId = ?`,
      false,
      threadId,
    )
    .map(({ value }) => value);
  const [before, now] = [new Set(saved), new Set(actual)];
  for (const value of before)
    if (!now.has(value))
      store.executeCommand(
        `DELETE FROM ${table} WHERE threadId = ? AND ${column} = ?`,
        false,
        threadId,
        value,
      );
  for (const value of now)
    if (!before.has(value))
      store.executeCommand(
        `INSERT INTO ${table} (threadId, ${column}) SELECT id, ? FROM Thread WHERE id = ?`,
        false,
        value,
        threadId,
      );
}

/** Links the thread to the folders that hold a letter of it, and to no others. */
export function updateThreadFolders(store: Store, threadId: number): void {
  store.transaction(() => {
    const folders = store.executeQuery<{ folderId: number }>(
      'SELECT DISTINCT folderId FROM Preview WHERE threadId = ?',
      false,
      threadId,
    );
    const actual = folders.map(({ folderId }) => folderId);
    renewLinks(store, threadId, { table: 'ThreadByFolder', column: 'folderId', actual });
  });
}

const ADDRESS_FIELDS = ['from', 'to', 'cc', 'bcc', 'replyTo', 'sender'] as const;

/** Links the thread to the addresses in its letters, as they are written there: with the name, if there is one. */
export function updateThreadContacts(store: Store, threadId: number): void {
  store.transaction(() => {
    const letters = store.executeQuery<Pick<PreviewRow, (typeof ADDRESS_FIELDS)[number]>>(
      'SELECT "from", "to", cc, bcc, replyTo, sender FROM Preview WHERE threadId = ?',
      false,
      threadId,
    );
    const actual = letters
      .flatMap((letter) => ADDRESS_FIELDS.flatMap((field) => (letter[field] ?? '').split(', ')))
      .map((address) => address.trim())
      .filter((address) => address !== '');
    renewLinks(store, threadId, { table: 'ThreadByContact', column: 'contactEmail', actual });
  });
}

export function renewThreadLinks(store: Store, threadId: number): void {
  updateThreadFolders(store, threadId);
  updateThreadContacts(store, threadId);
}
