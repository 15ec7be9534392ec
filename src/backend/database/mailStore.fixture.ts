import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { FolderFlag } from '../../constants';
import type { MailFilter } from '../../types/letterLists';
import type { MessagePreview } from '../../types/messagePreview';
import { DataBase } from '.';

const FOLDERS = {
  INBOX: FolderFlag.FolderFlagInbox,
  Archive: FolderFlag.FolderFlagArchive,
  Drafts: FolderFlag.FolderFlagDrafts,
  Trash: FolderFlag.FolderFlagTrash,
} as const;

export type FolderIds = Record<keyof typeof FOLDERS, number>;

/** Adds a mail account with server folders, given as names and flags. Returns all ids. */
export function addAccountWith<Name extends string>(
  dataBase: DataBase,
  email: string,
  flagsOf: Readonly<Record<Name, number>>,
): { accountId: number; folders: Record<Name, number> } {
  const insert = 'INSERT INTO MailAccount (email, name) VALUES (?, ?)';
  const accountId = dataBase.executeCommand(insert, true, email, `Имя ${email}`).lastInsertRowid;
  for (const [path, flags] of Object.entries<number>(flagsOf))
    dataBase.saveMailFolder({ path, flags }, accountId, path, 0);
  const ids = dataBase.getFoldersForAccount(accountId).map(({ name, id }) => [name, id]);
  return { accountId, folders: Object.fromEntries(ids) as Record<Name, number> };
}

export const addAccount = (dataBase: DataBase, email: string) => addAccountWith(dataBase, email, FOLDERS);

/** Creates a database with one account, and functions that build and store letters in its INBOX. */
export function aMailStore(file = join(mkdtempSync(join(tmpdir(), 'mail-')), 'a.db')) {
  const dataBase = new DataBase({ file });
  const { accountId, folders } = addAccount(dataBase, 'anna@b.ru');
  let letters = 0;
  const aLetter = (letter: Partial<MessagePreview> = {}): MessagePreview => {
    const number = ++letters;
    return {
      accountId,
      folderId: folders.INBOX,
      UID: number,
      messageId: `${number}@b.ru`,
      subject: `Письмо ${number}`,
      from: 'Пётр <petr@c.ru>',
      to: 'anna@b.ru',
      date: new Date(Date.UTC(2024, 2, 5, 10, number)).toISOString(),
      plainText: 'Текст',
      htmlBody: '<p>Текст</p>',
      messageValue: { content: Buffer.from(`source ${number}`), decryptedContent: '<p>Текст</p>' },
      ...letter,
    };
  };
  const save = (letter: Partial<MessagePreview> = {}) => dataBase.messageSave(aLetter(letter), false);
  /** Stores letters and adds them to conversations, in the given order. Returns their ids. */
  const saveThreaded = async (...given: Partial<MessagePreview>[]) => {
    const ids: number[] = [];
    for (const letter of given) {
      const id = await save(letter);
      dataBase.threadMessage(id);
      ids.push(id);
    }
    return ids;
  };
  return { file, dataBase, accountId, folders, aLetter, save, saveThreaded };
}

/** The filter that the window sends if the user has set no condition. */
export const EMPTY_FILTER: MailFilter = {
  From: '',
  To: '',
  Subject: '',
  containWords: '',
  folder: 0,
  localMessage: false,
  readStatus: ' ',
  mesageStatus: ' ',
  withAttachment: false,
};
