/*
 * Reads the content of a letter and the folders of an account for the backend worker. Both queries
 * run inside `dbQuery`, so a failure is journalled and rejects with an array of one error record.
 */
import { FolderFlag } from '../../../constants/mailFlags';
import type { FolderKinds, MailFolder } from '../../../types/mailFolder';
import type { PreviewRow } from '../../../types/messagePreview';
import { getFoldersForAccount } from '../folders/findFolders';
import type { Store } from '../Store';
import { dbQuery, READING } from './dbQuery';

/** Returns the letter's HTML or, if it has none, its plain text. Returns an empty text if the letter does not exist. */
export const getMessageContentByIdQuery = (store: Store, previewId: number): Promise<string> =>
  dbQuery(store, 'Получение содержимого письма из базы данных', () => {
    const letter = store.row<Pick<PreviewRow, 'htmlBody' | 'plainText'>>(
      'SELECT htmlBody, plainText FROM Preview WHERE id = ?',
      previewId,
    );
    // `||` rather than `??`, because an empty `htmlBody` must also give way: '' with the plain
    // text 'Hi' returns 'Hi'.
    return letter?.htmlBody || letter?.plainText || '';
  });

/**
 * The names become the keys of `parsedFlags`. The Record type makes the compiler demand a bit for
 * each kind that is added to `FolderKinds`.
 */
const KIND_BITS: Readonly<Record<keyof FolderKinds, number>> = {
  Marked: FolderFlag.FolderFlagMarked,
  Unmarked: FolderFlag.FolderFlagUnmarked,
  NoSelect: FolderFlag.FolderFlagNoSelect,
  NoInferiors: FolderFlag.FolderFlagNoInferiors,
  Inbox: FolderFlag.FolderFlagInbox,
  SentMail: FolderFlag.FolderFlagSentMail,
  Starred: FolderFlag.FolderFlagStarred,
  Flagged: FolderFlag.FolderFlagFlagged,
  AllMail: FolderFlag.FolderFlagAllMail,
  Trash: FolderFlag.FolderFlagTrash,
  Drafts: FolderFlag.FolderFlagDrafts,
  Spam: FolderFlag.FolderFlagSpam,
  Important: FolderFlag.FolderFlagImportant,
  Archive: FolderFlag.FolderFlagArchive,
};

/**
 * Kinds whose bit is not set are left out rather than set to false. Flags with the bits of Inbox
 * and Drafts give `{ Inbox: true, Drafts: true }`, and null counts as 0 and gives an empty object.
 */
const kindsOf = (flags: number | null): FolderKinds =>
  Object.fromEntries(
    Object.entries(KIND_BITS)
      .filter(([, bit]) => (flags ?? 0) & bit)
      .map(([kind]) => [kind, true]),
  );

/** Returns all folders of an account, with their flags also as named booleans. */
export const getAllMailFoldersQuery = (
  store: Store,
  accountId: number,
): Promise<(MailFolder & { readonly parsedFlags: FolderKinds })[]> =>
  dbQuery(store, READING, () =>
    getFoldersForAccount(store, accountId).map((folder) => ({
      ...folder,
      parsedFlags: kindsOf(folder.flags),
    })),
  );
