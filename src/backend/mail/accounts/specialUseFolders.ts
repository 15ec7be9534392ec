/*
 * Brings the special folders of a stored account in line with what is wanted, in three places: the
 * mail server, the folder rows of the database and the folder settings kept in the account. When
 * adding, folders for an able IMAP server are created there in one session, and the others become
 * local rows; when removing, only local rows are deleted. Both ways end with `keepInAccount`,
 * which stores the actual outcome rather than the request. Problems with single folders are
 * collected as messages and do not stop the rest.
 */
import { FolderFlag } from '../../../constants';
import { SECTION } from '../../../constants/sections';
import type { ErrorMsg } from '../../../types/errors';
import type { MailAccountProfile } from '../../../types/mailAccount';
import type { SpecialFolderInfo } from '../../../types/mailFolder';
import { failure } from '../../failure';
import { dataBase } from '../../singletons';
import { queueSentForUpload } from '../sending/queueSentForUpload';
import { shownFolderName } from '../shownFolderName';
import { createSpecialFolders, type CreatedFolders } from './createSpecialFolders';
import { inImapSession } from './inImapSession';

export interface FolderSetupResult {
  /**
   * False only if the POP3 inbox could not be created. Failures of single folders leave it true
   * and appear in `errorMessage`.
   */
  readonly status: boolean;
  readonly errorMessage: readonly ErrorMsg[];
}

const service = SECTION.mail;
const CREATING = { service, operation: 'Создание специальных почтовых папок' };
const NOTHING_CREATED: CreatedFolders = { paths: new Map(), leftPlain: new Set() };

const findRow = (accountId: number, path: string) =>
  dataBase.getFoldersForAccount(accountId).find(({ name }) => name === path);

const addLocalFolder = (accountId: number, path: string, flags: number): ErrorMsg | undefined =>
  dataBase.saveMailFolder({ path, flags }, accountId, shownFolderName(path), 1);

/** Creates the inbox of a POP3 account, unless it exists. New letters arrive only there. */
export function createPop3Inbox(accountId: number): ErrorMsg | undefined {
  const inbox = findRow(accountId, 'INBOX');
  // A row named INBOX without the inbox flag does not count as the inbox, so it is saved with the
  // flag.
  if (inbox && (inbox.flags ?? 0) & FolderFlag.FolderFlagInbox) return undefined;
  return addLocalFolder(accountId, 'INBOX', FolderFlag.FolderFlagInbox);
}

/** Creates special folders of a stored account, on its server or on this computer, and stores the result in the account. */
export async function addSpecialUseFolders(
  account: MailAccountProfile,
  specialUseFolders: readonly SpecialFolderInfo[],
  capabilityCreateSpecialUse: boolean,
  isForPop3: boolean,
): Promise<FolderSetupResult> {
  // The inbox comes first: if it fails, nothing else is created, and the settings in the account
  // stay as they were.
  const inboxFailure = isForPop3 ? createPop3Inbox(account.id) : undefined;
  if (inboxFailure) return { status: false, errorMessage: [inboxFailure] };

  const isForServer = ({ location }: SpecialFolderInfo) =>
    !isForPop3 && capabilityCreateSpecialUse && location === 'server';
  // If no folder is meant for the server, no session is opened, so purely local folders can be set
  // up while the server is unreachable.
  const asked = specialUseFolders.filter(isForServer);
  const { paths, leftPlain } =
    asked.length === 0
      ? NOTHING_CREATED
      : await inImapSession(account, (session) => createSpecialFolders(session, asked));

  const errorMessage = [...leftPlain].map(leftPlainFailure);
  const made = specialUseFolders.map((folder) => {
    if (isForServer(folder)) return afterCreation(account.id, folder, paths.get(folder.name));
    const failed = makeLocal(account.id, folder);
    // The database's message is kept, but its service and operation are replaced by those of this
    // task.
    if (failed) errorMessage.push({ ...failed, ...CREATING });
    return { ...folder, changed: false, enabled: !failed };
  });
  keepInAccount(account.id, made);
  // Folders in `leftPlain` have no path either, so they are named here too, in addition to their
  // own message.
  const refused = asked.filter(({ name }) => !paths.has(name));
  if (refused.length > 0) errorMessage.push(refusedFailure(refused.map(({ name }) => shownFolderName(name))));
  return { status: true, errorMessage };
}

/**
 * A folder that already has a row counts as made, whatever its location, which makes repeated
 * calls harmless.
 */
const makeLocal = (accountId: number, { name, flag }: SpecialFolderInfo): ErrorMsg | undefined =>
  findRow(accountId, name) ? undefined : addLocalFolder(accountId, name, flag);

/** Updates a folder after its creation on the server. `path` is its path there, or undefined if the server has refused it. */
function afterCreation(accountId: number, folder: SpecialFolderInfo, path?: string): SpecialFolderInfo {
  const { name, enabled } = folder;
  // A refused folder stays required only if it was enabled before, for example as a local folder.
  if (!path) return { ...folder, changed: false, required: enabled, location: 'local' };
  // If the folder was a local one until now, it becomes a folder of the server. Otherwise the next sync adds it.
  const own = findRow(accountId, name);
  // The row is only converted if the server uses the same path. With Sent at "Mail/Sent", say, the
  // local row stays local.
  if (enabled && path === name && own) {
    dataBase.editMailFolderLocation(name, accountId, shownFolderName(name), 0);
    // `own` was read before the change of location, so it tells whether the folder was local and
    // its letters still need to be uploaded.
    if (own.local === 1) queueSentForUpload(own);
  }
  return { ...folder, changed: false, enabled: true };
}

const keepInAccount = (accountId: number, folders: readonly SpecialFolderInfo[]): void =>
  dataBase.setMailDefaultFoldersOtherParams(
    accountId,
    Object.fromEntries(folders.map((folder) => [folder.name, folder])),
  );

const leftPlainFailure = (name: string): ErrorMsg =>
  failure({
    title: `Ошибка при создании специальной папки ${shownFolderName(name)}`,
    text: 'addSpecialUseFolders: Создалась обычная папка. Ошибка при удалении обычной папки',
    ...CREATING,
  });

const refusedFailure = (names: readonly string[]): ErrorMsg =>
  failure({
    title: `Не удалось создать специальную папку ${names.join(', ')}`,
    text: 'addSpecialUseFolders: Ошибка при создании специальной папки',
    service,
    operation: 'Инициализация специальных почтовых папок',
  });

/** Deletes special folders that exist only on this computer. Folders with letters stay, and stay enabled. */
export async function removeSpecialUseFolders(
  { id }: MailAccountProfile,
  removeFolders: readonly SpecialFolderInfo[],
): Promise<FolderSetupResult> {
  // One cause serves for all kept folders: after a single database error it replaces the default,
  // even if other folders stayed because of their letters.
  let cause = 'В папке есть письма';
  const kept: string[] = [];
  const removed: SpecialFolderInfo[] = [];
  for (const folder of removeFolders) {
    const shownName = shownFolderName(folder.name);
    const failed = await dataBase.removeMailFolder(folder, id, shownName, true);
    if (failed) cause = 'Ошибка при удалении локальной специальной папки';
    // A folder with letters stays without an error, so the row is looked up again. Only a row that
    // is still local counts as kept.
    const isKept = failed !== undefined || findRow(id, folder.name)?.local === 1;
    if (isKept) kept.push(shownName);
    removed.push({ ...folder, changed: false, enabled: isKept, required: isKept });
  }
  keepInAccount(id, removed);
  if (kept.length === 0) return { status: true, errorMessage: [] };
  const title = `Не удалось удалить специальную папку ${kept.join(', ')}`;
  return { status: true, errorMessage: [failure({ title, text: `removeSpecialUseFolders: ${cause}` })] };
}
