/** Each takes the first place of its English text, also inside a word, in what the rows above have left. */
const TRANSLATIONS = [
  ['INBOX', 'Входящие'],
  ['Inbox', 'Входящие'],
  ['Sent Messages', 'Отправленные'],
  ['SentBox', 'Отправленные'],
  ['DraftBox', 'Черновики'],
  ['Sent Items', 'Отправленные'],
  ['Sent Mail', 'Отправленные'],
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

/** Some services keep their special folders in one of their own, whose name stands in brackets. "[2024] Договоры" is the user's own. */
const SERVICE_FOLDER = /^\[[^\]\d]+\](?=$|[/.|])/;

/** What only these are called. */
const OF_SERVICES = new Map([
  ['All Mail', 'Вся почта'],
  ['Important', 'Важное'],
  ['Bin', 'Корзина'],
]);

/** The folder around the special ones: nothing lies in it. */
export const isServiceFolder = (name: string): boolean => name.replace(SERVICE_FOLDER, '') === '';

/** The Russian name of a mail folder: "INBOX/Newsletters" becomes "Входящие/Рассылки", "[Mail]/Bin" "Корзина". */
export function translateFolderNameToRu(name: string): string {
  const inside = SERVICE_FOLDER.test(name) ? name.replace(SERVICE_FOLDER, '').slice(1) : '';
  return (
    OF_SERVICES.get(inside) ??
    TRANSLATIONS.reduce((result, [english, russian]) => result.replace(english, russian), inside || name)
  );
}

type FoldersByAccount<F> = Readonly<Record<string, readonly F[]>>;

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
  const entry = Object.entries(folders).find(([, list]) => list.some((folder) => folder.id === id));
  return entry ? Number.parseInt(entry[0], 10) : null;
}
