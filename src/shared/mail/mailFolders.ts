/** Each row replaces the first occurrence of its English text, even within a word. Earlier rows take precedence. */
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

/**
 * Some mail services have their special folders in a parent folder with a name in brackets, such as "[Mail]". Names with digits
 * do not match, because a folder "[2024] Договоры" belongs to the user.
 */
const SERVICE_FOLDER = /^\[[^\]\d]+\](?=$|[/.|])/;

/** Names that are translated only within a parent folder such as "[Mail]". */
const SERVICE_TRANSLATIONS = new Map([
  ['All Mail', 'Вся почта'],
  ['Important', 'Важное'],
  ['Bin', 'Корзина'],
]);

/** Whether the folder is only the parent of special folders, such as "[Mail]". It contains no letters. */
export const isServiceFolder = (name: string): boolean => name.replace(SERVICE_FOLDER, '') === '';

/**
 * Returns the Russian name of a mail folder: "INBOX/Newsletters" becomes "Входящие/Рассылки", and "[Mail]/Bin" becomes "Корзина".
 */
export function translateFolderNameToRu(name: string): string {
  const inside = SERVICE_FOLDER.test(name) ? name.replace(SERVICE_FOLDER, '').slice(1) : '';
  return (
    SERVICE_TRANSLATIONS.get(inside) ??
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
