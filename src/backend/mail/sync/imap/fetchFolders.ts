import { decodeFolderPath } from '../../../../../platform/mail/imap/folderPath';
import type { FolderNumbers } from '../../../../../platform/mail/imap/types';
import { FolderFlag } from '../../../../constants';
import { isDiskFull } from '../../../../shared/text/causeInWords';
import type { ErrorMsg } from '../../../../types/errors';
import type { MailFolder } from '../../../../types/mailFolder';
import type { MailSyncResult } from '../../../../types/mailResults';
import { openFolder } from '../../server/serverFolders';
import type { ServerSessions } from '../../server/ServerSessions';
import { CONNECTION_FAILED, countFailure, hasSameServer, type LoginRejection } from '../accountRun';
import { isUnchanged } from './modSeq';
import { fetchMailWithImap } from './fetchMailWithImap';
import type { FolderResult, FolderTask } from './FolderRun';
import { joinConversations } from '../processing/joinConversations';
import { unreadArrivals, type Arrival } from '../notify/unreadArrivals';
import { prefixError } from '../prefixError';
import { RunFailures } from '../RunFailures';
import { withSecondConnection, type Connection } from './secondConnection';
import { sendOwnChanges } from './sendOwnChanges';
import { fetchFolderStatuses } from './fetchFolderStatuses';

type ListedFolder = Pick<MailFolder, 'id' | 'name' | 'decodedName' | 'flags'>;

interface FoldersTask extends Pick<FolderTask, 'fastSync' | 'fetchLast' | 'progress'> {
  readonly accountId: number;
  readonly sessions: ServerSessions;
  readonly folders: readonly ListedFolder[];
  /** Prefix of the error texts. */
  readonly functionName: string;
}

interface FoldersRun {
  readonly task: FoldersTask;
  /** Folder states by path, from `fetchFolderStatuses`. */
  readonly numbers?: ReadonlyMap<string, FolderNumbers>;
  readonly results: FolderResult[];
  readonly news: Arrival[];
}

/**
 * Syncs folders of an IMAP account one after another. If many letters arrive, a second connection takes some of the folders. An
 * error in one folder does not stop the others, unless the disk is full or the connection is broken.
 */
export async function fetchFolders(given: FoldersTask): Promise<MailSyncResult> {
  const { accountId, sessions, fastSync, progress, functionName } = given;
  const session = await sessions.of(accountId);
  const failures = new RunFailures(session, functionName);
  const filed = await sendOwnChanges({ accountId, sessions, fastSync }, failures);

  // Folders that only hold other folders cannot be opened.
  const folders = given.folders.filter(({ flags }) => !((flags ?? 0) & FolderFlag.FolderFlagNoSelect));
  // Full syncs open every folder, so they do not need the statuses.
  const numbers = fastSync
    ? await fetchFolderStatuses(session, accountId, folders.length, failures)
    : undefined;
  const run: FoldersRun = { task: { ...given, folders }, numbers, results: [], news: [] };
  const left = [...folders];
  const isOver = () => !hasSameServer(session, accountId) || failures.all.some(isDiskFull);
  const goThrough = async (by: Connection) => {
    for (let next; failures.isConnected() && !isOver() && (next = left.shift());) {
      const suberrors = await fetchFolder(run, next, by);
      // Only the second connection has broken: leave the folder to the first one.
      if (by.session.isDisconnected && !session.isDisconnected) return void left.unshift(next);
      failures.all.push(...suberrors);
    }
  };
  await withSecondConnection(accountId, { session, progress }, () => left.length > 0, goThrough);

  // Do not report a broken connection if the account is deleted or has another server now.
  const broken =
    failures.isConnected() || !hasSameServer(session, accountId)
      ? undefined
      : breakOff(accountId, failures.takeOfConnection());
  const suberrors = [...failures.all, ...(broken ? [broken] : []), ...(await joinConversations())];
  const full = suberrors.find(isDiskFull);
  const sum = (key: 'messagesRecieved' | 'messagesChanged' | 'messagesRemoved') =>
    run.results.reduce((total, result) => total + result[key], 0);
  return {
    status: !full && !broken,
    messagesRecieved: sum('messagesRecieved'),
    messagesChanged: sum('messagesChanged') + filed.length,
    messagesRemoved: sum('messagesRemoved'),
    recievedInfo: unreadArrivals(run.news),
    // On a full disk, every letter fails. Report only the first error.
    suberrors: suberrors.filter((error) => error === full || !isDiskFull(error)),
    profileChanges: {
      accountId,
      folderChanges: [...filed, ...run.results.flatMap(({ folderChanges }) => folderChanges ?? [])],
      connErrorsCount: broken?.errorCount,
    },
  };
}

/** Syncs one folder, unless its status shows that nothing has changed. Returns the errors. */
async function fetchFolder(
  { task, numbers, results, news }: FoldersRun,
  listed: ListedFolder,
  by: Connection,
): Promise<readonly ErrorMsg[]> {
  const folder = { id: listed.id, accountId: task.accountId, name: listed.name ?? '' };
  const told = numbers?.get(folder.name);
  if (told && isUnchanged({ session: by.session, folder, status: told })) return [];
  by.progress.tell({
    curFolder: task.folders.indexOf(listed) + 1,
    foldersTotal: task.folders.length,
    folderName: listed.decodedName ?? '',
    messagesTotal: 0,
  });
  const path = decodeFolderPath(folder.name);
  let title = `Не удалось получить статус папки ${path}`;
  try {
    const status = await openFolder(by.session, folder);
    title = `Не удалось получить письма из ${path}`;
    const result = await fetchMailWithImap({ ...task, ...by, folder, status, news });
    results.push(result);
    return result.suberrors;
  } catch (error) {
    return [prefixError(error, task.functionName, title)];
  }
}

/** Turns the errors caused by a broken connection into a single one, and counts it in the account. */
const breakOff = (accountId: number, failures: readonly ErrorMsg[]): LoginRejection =>
  countFailure(accountId, { status: CONNECTION_FAILED, reason: failures.at(-1)?.text });
