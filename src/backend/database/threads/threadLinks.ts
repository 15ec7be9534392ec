import type { PreviewRow } from '../../../types/messagePreview';
import type { Store } from '../Store';

const ADDRESS_FIELDS = ['from', 'to', 'cc', 'bcc', 'replyTo', 'sender'] as const;

type Linked = Pick<PreviewRow, 'folderId' | (typeof ADDRESS_FIELDS)[number]>;

const readLetters = (store: Store, column: 'id' | 'threadId', id: number): Linked[] =>
  store.rows(`SELECT folderId, "from", "to", cc, bcc, replyTo, sender FROM Preview WHERE ${column} = ?`, id);

const foldersOf = (letters: readonly Linked[]) => new Set(letters.map(({ folderId }) => folderId));

/** The addresses as they are written: with the name, if there is one. */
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

const savedLinks = (store: Store, threadId: number, { table, column }: LinkTable): Ends =>
  new Set(
    store
      .rows<{ end: string | number }>(`SELECT ${column} AS end FROM ${table} WHERE threadId = ?`, threadId)
      .map(({ end }) => end),
  );

function addLinks(store: Store, threadId: number, links: LinkTable, ends: Ends): void {
  const { table, column } = links;
  const saved = savedLinks(store, threadId, links);
  const insert = `INSERT INTO ${table} (threadId, ${column}) SELECT id, ? FROM Thread WHERE id = ?`;
  for (const end of ends) if (!saved.has(end)) store.run(insert, end, threadId);
}

function renewLinks(store: Store, threadId: number, links: LinkTable, ends: Ends): void {
  const remove = `DELETE FROM ${links.table} WHERE threadId = ? AND ${links.column} = ?`;
  for (const end of savedLinks(store, threadId, links)) if (!ends.has(end)) store.run(remove, threadId, end);
  addLinks(store, threadId, links, ends);
}

/** Links the thread to the folders that hold a letter of it, and to no others. */
export const updateThreadFolders = (store: Store, threadId: number): void =>
  store.transaction(() =>
    renewLinks(store, threadId, BY_FOLDER, foldersOf(readLetters(store, 'threadId', threadId))),
  );

/** Links the thread to the addresses in its letters, and to no others. */
export const updateThreadContacts = (store: Store, threadId: number): void =>
  store.transaction(() =>
    renewLinks(store, threadId, BY_CONTACT, addressesOf(readLetters(store, 'threadId', threadId))),
  );

export function renewThreadLinks(store: Store, threadId: number): void {
  const letters = readLetters(store, 'threadId', threadId);
  renewLinks(store, threadId, BY_FOLDER, foldersOf(letters));
  renewLinks(store, threadId, BY_CONTACT, addressesOf(letters));
}

/** Adds what one more letter links the thread to. */
export function addLinksOf(store: Store, msgId: number, threadId: number): void {
  const letter = readLetters(store, 'id', msgId);
  addLinks(store, threadId, BY_FOLDER, foldersOf(letter));
  addLinks(store, threadId, BY_CONTACT, addressesOf(letter));
}
