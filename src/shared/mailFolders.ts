/** Each takes the first place of its English text, also inside a word, in what the rows above have left. */
const TRANSLATIONS = [
  ['INBOX', 'Входящие'],
  ['Inbox', 'Входящие'],
  ['Sent Messages', 'Отправленные'],
  ['SentBox', 'Отправленные'],
  ['DraftBox', 'Черновики'],
  ['Sent Items', 'Отправленные'],
  ['Sent', 'Отправленные'],
  ['Drafts', 'Черновики'],
  ['Archive', 'Архив'],
  ['Notes', 'Заметки'],
  ['Deleted Messages', 'Корзина'],
  ['Deleted', 'Удалённые'],
  ['template', 'шаблон'],
  ['Template', 'Шаблон'],
  ['Trash', 'Корзина'],
  ['Spam', 'Спам'],
  ['Junk', 'Спам'],
  ['Starred', 'Важные'],
  ['Flagged', 'Важные'],
  ['Outbox', 'Исходящие'],
  ['Social', 'Социальные сети'],
  ['Newsletters', 'Рассылки'],
  ['News', 'Новости'],
  ['ToMyself', 'Письма себе'],
  ['Public services', 'Госписьма'],
  ['Receipts', 'Чеки'],
] as const;

/** The Russian name of a mail folder: "INBOX/Newsletters" becomes "Входящие/Рассылки". */
export const translateFolderNameToRu = (name: string): string =>
  TRANSLATIONS.reduce((result, [english, russian]) => result.replace(english, russian), name);

/**
 * The keys are account ids written as text, because object keys are strings.
 */
type FoldersByAccount<F> = Readonly<Record<string, readonly F[]>>;

/**
 * Searches the lists of all accounts as one and returns the first match. Ids are compared
 * strictly, so '5' does not find a folder with the id 5.
 */
export const getFolderById = <F extends { readonly id: unknown }>(
  folders: FoldersByAccount<F>,
  id: F['id'],
): F | undefined =>
  Object.values(folders)
    .flat()
    .find((folder) => folder.id === id);

export function getAccountIdByFolderId<F extends { readonly id: unknown }>(
  folders: FoldersByAccount<F>,
  id: F['id'],
): number | null {
  // Goes through entries, not values, because the key that holds the account id is needed
  // afterwards.
  const entry = Object.entries(folders).find(([, list]) => list.some((folder) => folder.id === id));
  // With { '7': [{ id: 12 }] }, the folder 12 gives the number 7. A folder that is in no list
  // gives null.
  return entry ? Number.parseInt(entry[0], 10) : null;
}
