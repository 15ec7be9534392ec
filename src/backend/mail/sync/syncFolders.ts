import type { IMAPSession } from '../../../../platform/mail/imap/IMAPSession';
import type { ServerFolder } from '../../../../platform/mail/imap/types';
import { SPECIAL_FOLDERS } from '../../../constants';
import type { ErrorMsg } from '../../../types/errors';
import type { MailFolder } from '../../../types/mailFolder';
import { asErrorMsg } from '../../failure';
import { dataBase } from '../../singletons';
import { shownFolderName } from '../shownFolderName';

export interface FolderSyncResult {
  readonly errorMsgs: readonly ErrorMsg[];
  /** Folders have come or gone. */
  readonly needToRefreshFolders: boolean;
}

/** Makes the account's stored folders those of its server. Is rejected when the server does not list them. */
export async function syncFolders(session: IMAPSession, accountId: number): Promise<FolderSyncResult> {
  // Read before the server is asked: a folder that is made meanwhile is not one that has gone.
  const stored = dataBase.getMessagesFolders(accountId);
  const shown = await session.fetchAllFoldersAsync().catch((error: unknown) => {
    throw asErrorMsg(error, 'syncFolders', { title: 'Не удалось получить папки почтового аккаунта' });
  });
  const paths = new Set(shown.map(({ path }) => path));
  const gone = stored.filter(({ name }) => !paths.has(name ?? ''));
  // Nothing is waited for from here to the last new folder: another run must not add them as well.
  const known = new Set(dataBase.getMessagesFolders(accountId).map(({ name }) => name));
  // Some servers list a folder twice.
  const added = shown.filter(({ path }) => !known.has(path) && known.add(path));
  // There may be thousands.
  const failures = dataBase.transaction(() => added.map((folder) => addFolder(accountId, folder)));
  for (const folder of gone) failures.push(await removeFolder(accountId, folder));
  return {
    errorMsgs: failures.filter((failure) => failure !== undefined),
    needToRefreshFolders: failures.length > 0,
  };
}

type SpecialName = keyof typeof SPECIAL_FOLDERS;
const SPECIAL_NAMES = Object.keys(SPECIAL_FOLDERS) as SpecialName[];

function addFolder(accountId: number, folder: ServerFolder): ErrorMsg | undefined {
  const purposes = SPECIAL_NAMES.filter((name) => folder.flags & SPECIAL_FOLDERS[name]);
  // Until now the account had one of its own for the purpose.
  const own =
    purposes[0] &&
    dataBase.getFoldersForAccount(accountId).find(({ name, local }) => local === 1 && name === purposes[0]);
  if (own) dataBase.moveFolderToServer(own.id, folder);
  else {
    const failure = dataBase.saveMailFolder(folder, accountId, shownFolderName(folder.path), 0);
    if (failure) return failure;
  }
  purposes.forEach((name) => saveSpecialFoldersParamsDB(accountId, name));
  return undefined;
}

/** Notes in the account that its server has the folder for this purpose. */
const saveSpecialFoldersParamsDB = (accountId: number, name: SpecialName): void =>
  dataBase.setMailDefaultFoldersOtherParams(accountId, {
    [name]: {
      name,
      flag: SPECIAL_FOLDERS[name],
      required: true,
      enabled: true,
      changed: false,
      location: 'server',
    },
  });

/** Letters whose only copy is here go into the inbox, the others have gone with the folder. */
async function removeFolder(
  accountId: number,
  { id, name, decodedName }: Pick<MailFolder, 'id' | 'name' | 'decodedName'>,
): Promise<ErrorMsg | undefined> {
  const [inbox] = dataBase.getFolderIdsByType({ Inbox: true }, accountId);
  const kept = dataBase.getKeptMessages(id).map((previewId) => ({ previewId }));
  if (inbox) await dataBase.moveMessages(kept, { folderId: inbox });
  return dataBase.removeMailFolder({ name: name ?? '' }, accountId, decodedName ?? '', false);
}
