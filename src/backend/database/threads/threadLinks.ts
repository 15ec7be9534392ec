import type { PreviewRow } from '../../../types/messagePreview';
import { IN_JSON_LIST } from '../statements';
import type { Store } from '../Store';

const ADDRESS_FIELDS = ['from', 'to', 'cc', 'bcc', 'replyTo', 'sender'] as const;

/** Columns of a letter that link its conversation to folders and addresses. */
export type Linked = Pick<PreviewRow, 'folderId' | (typeof ADDRESS_FIELDS)[number]>;
export const LINKED = `folderId, ${ADDRESS_FIELDS.map((field) => `"${field}"`).join(', ')}`;

const lettersOf = (store: Store, threadId: number): Linked[] =>
  store.rows(`SELECT ${LINKED} FROM Preview WHERE threadId = ?`, threadId);

const foldersOf = (letters: readonly Linked[]) => new Set(letters.map(({ folderId }) => folderId));

/** Addresses as written in the letters, including names. */
const addressesOf = (letters: readonly Linked[]) =>
  new Set(
    letters
      .flatMap((letter) => ADDRESS_FIELDS.flatMap((field) => String(letter[field] ?? '').split(', ')))
      .map((address) => address.trim())
      .filter((address) => address !== ''),
  );

interface LinkTable {
  readonly table: 'ThreadByFolder' | 'ThreadByContact';
  readonly column: 'folderId' | 'contactEmail';
}
const BY_FOLDER: LinkTable = { table: 'ThreadByFolder', column: 'folderId' };
const BY_CONTACT: LinkTable = { table: 'ThreadByContact', column: 'contactEmail' };

type Ends = ReadonlySet<string | number>;
const asJson = (ends: Ends): string => JSON.stringify([...ends]);

function addLinks(store: Store, threadId: number, { table, column }: LinkTable, ends: Ends): void {
  store.run(
    `INSERT INTO ${table} (threadId, ${column})
     SELECT Thread.id, value FROM Thread, json_each(@ends) WHERE Thread.id = @threadId
       AND NOT EXISTS (SELECT 1 FROM ${table} WHERE threadId = @threadId AND ${column} = value)`,
    { threadId, ends: asJson(ends) },
  );
}

function renewLinks(store: Store, threadId: number, links: LinkTable, ends: Ends): void {
  const { table, column } = links;
  store.transaction(() => {
    store.run(
      `DELETE FROM ${table} WHERE threadId = ? AND ${column} NOT ${IN_JSON_LIST}`,
      threadId,
      asJson(ends),
    );
    addLinks(store, threadId, links, ends);
  });
}

/** Links the conversation to exactly those folders that hold its letters. */
export const updateThreadFolders = (store: Store, threadId: number): void =>
  renewLinks(store, threadId, BY_FOLDER, foldersOf(lettersOf(store, threadId)));

/** Links the conversation to exactly those addresses that its letters contain. */
export const updateThreadContacts = (store: Store, threadId: number): void =>
  renewLinks(store, threadId, BY_CONTACT, addressesOf(lettersOf(store, threadId)));

/** Links the conversation to the folders and addresses of `letters`. */
export function addLinksOf(store: Store, threadId: number, letters: readonly Linked[]): void {
  addLinks(store, threadId, BY_FOLDER, foldersOf(letters));
  addLinks(store, threadId, BY_CONTACT, addressesOf(letters));
}

/** Copies the links of merged conversations (`ending`) to the one that remains. */
export function takeOverLinks(store: Store, threadId: number, ending: readonly number[]): void {
  for (const { table, column } of [BY_FOLDER, BY_CONTACT])
    store.run(
      `INSERT INTO ${table} (threadId, ${column})
       SELECT DISTINCT @threadId, ${column} FROM ${table} AS link WHERE threadId IN (SELECT value FROM json_each(@ending))
         AND NOT EXISTS (SELECT 1 FROM ${table} WHERE threadId = @threadId AND ${column} = link.${column})`,
      { threadId, ending: JSON.stringify(ending) },
    );
}

const LETTERS_AT_ONCE = 100;

/** Deletes links that the conversation has only because of the letters in `left`, which no longer belong to it. */
export function dropLinksOf(store: Store, threadId: number, left: readonly Linked[]): void {
  dropFolders(store, threadId, foldersOf(left));
  const unseen = addressesOf(left);
  // The newest letters usually contain all addresses of a conversation, so few batches are read until `unseen` is empty.
  for (let last = Number.MAX_SAFE_INTEGER; unseen.size > 0;) {
    const letters = store.rows<Linked & Pick<PreviewRow, 'id'>>(
      `SELECT id, ${LINKED} FROM Preview INDEXED BY preview_by_threadid
       WHERE threadId = ? AND id < ? ORDER BY id DESC LIMIT ${LETTERS_AT_ONCE}`,
      threadId,
      last,
    );
    for (const address of addressesOf(letters)) unseen.delete(address);
    if (letters.length < LETTERS_AT_ONCE) break;
    last = letters.at(-1)!.id;
  }
  const drop = `DELETE FROM ThreadByContact WHERE threadId = ? AND contactEmail ${IN_JSON_LIST}`;
  if (unseen.size > 0) store.run(drop, threadId, asJson(unseen));
}

/** Deletes links to those of `folders` that no longer hold a letter of the conversation. */
function dropFolders(store: Store, threadId: number, folders: Ends): void {
  store.run(
    `DELETE FROM ThreadByFolder WHERE threadId = @threadId AND folderId IN (SELECT value FROM json_each(@folders))
       AND NOT EXISTS (SELECT 1 FROM Preview WHERE threadId = @threadId AND folderId = ThreadByFolder.folderId)`,
    { threadId, folders: asJson(folders) },
  );
}

/** Updates the links to folders after letters of the conversation are moved. */
export function moveLinks(
  store: Store,
  threadId: number,
  moved: readonly { readonly from: number; readonly to: number }[],
): void {
  addLinks(store, threadId, BY_FOLDER, new Set(moved.map(({ to }) => to)));
  dropFolders(store, threadId, new Set(moved.map(({ from }) => from)));
}
