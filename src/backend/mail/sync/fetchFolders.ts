import { decodeFolderPath } from '../../../../platform/mail/imap/folderPath';
import { FolderFlag } from '../../../constants';
import { isDiskFull } from '../../../shared/causeInWords';
import type { ErrorMsg } from '../../../types/errors';
import type { MailFolder } from '../../../types/mailFolder';
import type { MailSyncResult } from '../../../types/mailResults';
import { messageOf } from '../../failure';
import { dataBase } from '../../singletons';
import { sendFlags } from '../letters/sendFlags';
import { fileLetters } from '../sending/fileLetters';
import { settleAccount } from '../server/onLetter';
import { openFolder } from '../server/serverFolders';
import { ServerSessions } from '../server/ServerSessions';
import { CONNECTION_FAILED, countFailure, isServedBy, type LoginRejection } from './accountRun';
import { isUnchanged } from './changes';
import { fetchMailWithImap } from './fetchMailWithImap';
import { completeCutOff } from './completeCutOff';
import type { FolderResult, FolderTask } from './FolderRun';
import { newsOf, type Arrival } from './newsOf';
import { passedOn } from './passedOn';
import { SyncProgress } from './progress';
import { threadLetters } from './threadLetters';

/** A server may say nothing until it has looked into all folders, and the session waits only so long. */
const MOST_TOLD = 200;
/** Accounts whose connection has broken over that question: from then on their folders are opened, as on any other server. */
const unasked = new Set<number>();
/** Accounts whose server has refused a second connection, or broken off one of the two: some drop the first one for it. */
const single = new Set<number>();

export type ListedFolder = Pick<MailFolder, 'id' | 'name' | 'decodedName' | 'flags'>;

interface FoldersTask extends Pick<FolderTask, 'fastSync' | 'fetchLast' | 'progress'> {
  readonly accountId: number;
  readonly sessions: ServerSessions;
  readonly folders: readonly ListedFolder[];
  /** The texts of failures begin with it. */
  readonly functionName: string;
}

type Means = Pick<FolderTask, 'session' | 'progress' | 'onMany'>;

/**
 * Brings folders of an IMAP account up to date, one after another; while many letters come, a second connection goes through the
 * others. What fails in one does not keep the others from it, unless the disk is full or the connection has broken: then the
 * whole run has failed, and says so once.
 */
export async function fetchFolders(task: FoldersTask): Promise<MailSyncResult> {
  const { accountId, sessions, progress, functionName } = task;
  const suberrors: ErrorMsg[] = [];
  const fail = (title: string) => (error: unknown) => {
    suberrors.push(passedOn(error, functionName, title));
    return undefined;
  };
  const session = await sessions.of(accountId);
  // So many failures have nothing to do with the end of the connection.
  let others = 0;
  const isConnected = () => {
    if (!session.isDisconnected) others = suberrors.length;
    return !session.isDisconnected;
  };
  // Before letters are compared: the server would show traces of what was cut off as the deeds of others.
  if (!task.fastSync) {
    const reasons = new Set((await settleAccount(sessions, accountId)).map(messageOf));
    reasons.forEach(fail('Не удалось завершить действие с письмом'));
  }
  const unsent = dataBase.getUnsentFlags(accountId).map(({ previewId }) => previewId);
  (await sendFlags(sessions, unsent)).forEach(fail('Не удалось обновить состояние флагов'));
  for (const error of await completeCutOff(accountId)) suberrors.push(passedOn(error, functionName));
  isConnected();

  // Over a connection of their own: the server may break off at each, and has new ones all the same.
  const filing = new ServerSessions();
  const filed = await session
    .stayingConnected(() => fileLetters(filing, accountId))
    .finally(() => filing.end());
  for (const error of filed.suberrors) suberrors.push(passedOn(error, functionName));

  const results: FolderResult[] = [];
  const news: Arrival[] = [];
  // Folders that only hold other folders cannot be opened.
  const folders = task.folders.filter(({ flags }) => !((flags ?? 0) & FolderFlag.FolderFlagNoSelect));
  // Full runs open all folders, whatever the server tells of them.
  const isTold =
    task.fastSync && folders.length > 1 && folders.length <= MOST_TOLD && !unasked.has(accountId);
  const numbers = await (isTold ? session.folderNumbersAsync() : undefined)?.catch((error: unknown) => {
    // A server that only refuses to tell them has its folders opened.
    if (!session.isDisconnected) return;
    unasked.add(accountId);
    fail('Не удалось получить статус папок')(error);
  });
  const left = folders.map((folder, index) => ({ ...folder, curFolder: index + 1 }));
  const isOver = () => !isServedBy(session, accountId) || suberrors.some(isDiskFull);
  /** Gives the failures. */
  const fetchFolder = async (
    { id, name, decodedName, curFolder }: (typeof left)[number],
    by: Means,
  ): Promise<readonly ErrorMsg[]> => {
    const folder = { id, accountId, name: name ?? '' };
    const told = numbers?.get(folder.name);
    if (told && isUnchanged({ session: by.session, folder, status: told })) return [];
    by.progress.tell({
      curFolder,
      foldersTotal: folders.length,
      folderName: decodedName ?? '',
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
      return [passedOn(error, functionName, title)];
    }
  };
  const goThrough = async (by: Means) => {
    for (let next; isConnected() && !isOver() && (next = left.shift());) {
      const failures = await fetchFolder(next, by);
      // The second connection alone has broken: the first one takes over.
      if (by.session.isDisconnected && !session.isDisconnected) return void left.unshift(next);
      suberrors.push(...failures);
    }
  };
  const own = new ServerSessions();
  const quiet = new SyncProgress(progress.record, false);
  let helping: Promise<void> | undefined;
  const help = async () => {
    const second = await own.of(accountId);
    // Without a list it would ask for each folder before it opens it.
    await second.fetchAllFoldersAsync();
    await (helping = goThrough({ session: second, progress: quiet }));
    if (second.isDisconnected) single.add(accountId);
  };
  const goWithout = (error: unknown) => {
    single.add(accountId);
    console.error(error);
  };
  let helped: Promise<void> | undefined;
  const onMany = () => {
    if (left.length > 0 && !single.has(accountId))
      helped ??= help()
        .catch(goWithout)
        .finally(() => own.end());
  };
  const first = { session, progress, onMany };
  await goThrough(first);
  if (helped && session.isOver) {
    single.add(accountId);
    // The next run is not to wait until the second one has come to the end of a large folder.
    void own.end();
  }
  if (helping) {
    quiet.speakUp();
    await session.stayingConnected(() => helping!);
    await goThrough(first);
  }
  // Nobody wants to hear of a connection that the account does not need any more.
  const broken =
    isConnected() || !isServedBy(session, accountId)
      ? undefined
      : breakOff(accountId, suberrors.splice(others));
  if (broken) suberrors.push(broken);
  suberrors.push(...(await threadLetters()));

  const full = suberrors.find(isDiskFull);
  const sum = (key: 'messagesRecieved' | 'messagesChanged' | 'messagesRemoved') =>
    results.reduce((total, result) => total + result[key], 0);
  return {
    status: !full && !broken,
    messagesRecieved: sum('messagesRecieved'),
    messagesChanged: sum('messagesChanged') + filed.folderChanges.length,
    messagesRemoved: sum('messagesRemoved'),
    recievedInfo: newsOf(news),
    // A full disk fails every letter that comes: it is told once.
    suberrors: suberrors.filter((error) => error === full || !isDiskFull(error)),
    profileChanges: {
      accountId,
      folderChanges: [...filed.folderChanges, ...results.flatMap(({ folderChanges }) => folderChanges ?? [])],
      connErrorsCount: broken?.errorCount,
    },
  };
}

/** Whatever was under way has failed for the same reason. */
const breakOff = (accountId: number, failures: readonly ErrorMsg[]): LoginRejection =>
  countFailure(accountId, { status: CONNECTION_FAILED, reason: failures.at(-1)?.text });
