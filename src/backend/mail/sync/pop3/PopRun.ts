import { MailError } from '../../../../../platform/mail/connection/MailError';
import { beginningOf, wholeOf, type LetterSource } from '../../../../../platform/mail/mime/LetterSource';
import type { PopMessage, POPSession } from '../../../../../platform/mail/pop3/POPSession';
import { isDiskFull } from '../../../../shared/text/causeInWords';
import { getArrayOfObjectsWithUniqueKey } from '../../../../shared/lists';
import type { ErrorMsg } from '../../../../types/errors';
import type { MailAccountProfile } from '../../../../types/mailAccount';
import type { MailSyncResult } from '../../../../types/mailResults';
import type { PreviewRow } from '../../../../types/messagePreview';
import { isOfFormerServer } from '../../../database/messages/lostPopUids';
import { failure, messageOf } from '../../../failure';
import { inTempSubfolder } from '../../../files';
import { dataBase } from '../../../singletons';
import { deleteKeptLetters } from '../../server/deleteKeptLetters';
import { lockPopMailbox, isMailboxWanted } from '../../server/popMailbox';
import { headerOf, dateHeader } from '../../server/letterHeader';
import { BEGINNING } from '../../server/storedLetter';
import { LoginError, withLoginError } from '../../sessions/LoginError';
import { startPopSession } from '../../sessions/startSession';
import { hasSameServer, journalText, WRONG_LOGIN } from '../accountRun';
import { resumeInterruptedLetters } from '../processing/resumeInterruptedLetters';
import { savePop3Letters } from '../saving/fetchAndSave';
import type { AccountSyncResult } from './fetchMailWithPop3';
import { batchLetters, type LetterBatch } from '../saving/letterBatches';
import { chunked } from '../chunked';
import { joinConversations } from '../processing/joinConversations';
import { unreadArrivals, type Arrival } from '../notify/unreadArrivals';
import { prefixError } from '../prefixError';
import { restorePopLetters } from './restorePopLetters';
import { failedFetch, type FetchAndSaveResult } from '../saving/saveLetters';
import type { SyncProgress } from '../notify/progress';
import { runWaitingRules } from '../processing/runRules';
import { identityOf, remapPopUids } from './remapPopUids';
import { scheduleFolderRefresh } from '../notify/folderRefresh';

export interface PopTask {
  readonly account: MailAccountProfile;
  readonly inboxFolderId: number;
  /** True fetches only letters after the newest known one; false compares the whole mailbox. */
  readonly fastSync: boolean;
  readonly fetchLast?: number;
  readonly progress: SyncProgress;
}

/**
 * Stop after this many old letters in a row, because all earlier ones are old too. A single one may have a wrong date. Also stop
 * after this many failures in a row: a single letter may be damaged, but so many have a common cause.
 */
const MANY_IN_A_ROW = 50;

/** POP3 servers list new letters only after a login. So a sync that fetches old letters logs in again after this time. */
const LONG_MS = 300_000;

/**
 * POP3 ids of letters that could not be fetched or stored, by account. Only full syncs retry them, because fast ones would fetch
 * the same letter every few seconds.
 */
const refused = new Map<number, Set<string>>();
/**
 * POP3 ids of new letters that were postponed, for example because the database was busy, by account. The next sync fetches them,
 * fast or full.
 */
const putOff = new Map<number, Set<string>>();

/** A fetched letter, or the error if the server has refused it. */
type Fetched = PopMessage & (LetterSource | { readonly error: MailError });

/** Whether the server refuses the login only for now. Some do so if it follows too soon after the last one. */
const isNotLetInNow = (error: unknown): boolean =>
  error instanceof Error &&
  error.cause instanceof LoginError &&
  error.cause.cause instanceof MailError &&
  error.cause.cause.failure === 'busy';

/** State and results of the sync of a POP3 account. */
export class PopRun {
  private readonly recieved: string[] = [];
  private readonly changed: string[] = [];
  private readonly removed: string[] = [];
  private readonly news: Arrival[] = [];
  private hasNews = false;
  private hasUnstored = false;
  private readonly suberrors: ErrorMsg[] = [];
  private readonly oldest: number;
  private refusedInARow = 0;
  private connErrorsCount: number | undefined;
  private listed: ReadonlySet<string> = new Set();
  private loginAt = 0;
  private goesOn = false;
  private hasGoneOn = false;
  /** POP3 ids of letters that could not be fetched or stored in this sync. If it logs in again to continue, it skips them. */
  private readonly inVain = new Set<string>();

  constructor(private readonly task: PopTask) {
    const { syncPeriod } = task.account;
    this.oldest = syncPeriod ? Date.now() - syncPeriod * 1000 : -Infinity;
  }

  /** An error that ends the sync is not thrown but returned in `logInfo`. Letters stored before it stay. */
  async run(): Promise<AccountSyncResult> {
    const { account } = this.task;
    try {
      for (const error of await resumeInterruptedLetters(account.id))
        this.suberrors.push(prefixError(error, 'fetchMailWithPop3'));
      do {
        this.goesOn = false;
        await this.inSession((session) => this.synchronize(session)).catch((error: unknown) => {
          // If the server only refuses to let this sync log in again, that is no error: the next sync fetches the rest of the old
          // letters.
          if (!this.hasGoneOn || !isNotLetInNow(error)) throw error;
        });
      } while (this.goesOn);
      if (account.errorCount) dataBase.clearMailAccountErrorCount(account.id);
      const result = await this.finish(true);
      const title = 'Синхронизация почтового аккаунта (POP3)';
      return { result, logInfo: failure({ title, text: journalText(account, result) }) };
    } catch (error) {
      const title = `Ошибка синхронизации по протоколу POP3 <${account.email}>`;
      return { result: await this.finish(false), logInfo: failure({ title, text: messageOf(error) }) };
    }
  }

  private async inSession(work: (session: POPSession) => Promise<void>): Promise<void> {
    const leave = await lockPopMailbox(this.task.account.id);
    await this.inOwnSession(work).finally(leave);
  }

  private async inOwnSession(work: (session: POPSession) => Promise<void>): Promise<void> {
    const session = await startPopSession(this.task.account);
    try {
      await withLoginError(async () => {
        await session.connect();
        await session.login();
      }).catch((cause: unknown) => {
        // After three wrong logins in a row the account is skipped, because the server might lock it.
        if (cause instanceof LoginError && cause.status === WRONG_LOGIN)
          this.connErrorsCount = dataBase.incrementMailAccountErrorCount(this.task.account.id);
        throw new Error(`${messageOf(cause)}: Ошибка подключения`, { cause });
      });
      await work(session).catch((error: unknown) => {
        // A fetched letter may not be stored yet, so the server must not delete it (see `finally`).
        this.hasUnstored = true;
        throw error;
      });
    } finally {
      // The server deletes letters only when the session ends properly. Some servers then also delete every fetched letter, so
      // break the session off if one of them is not stored.
      if (this.hasUnstored && (await session.removesFetched().catch(() => true))) session.abandon();
      else await session.disconnect();
    }
  }

  private async synchronize(session: POPSession): Promise<void> {
    const { account, inboxFolderId, fastSync } = this.task;
    this.loginAt = Date.now();
    // Identical letters may have the same id (RFC 1939, 7). Fetch them once.
    const listed = getArrayOfObjectsWithUniqueKey('UID', await session.fetchMessages());
    this.listed = new Set(listed.map(({ UID }) => UID));
    const isKnown = (message: PopMessage) => this.isStored(message) || this.isRefused(message);
    // Must come before new letters are stored: once the server lists a stored letter, the missing ones count as deleted.
    this.changed.push(...(await remapPopUids(session, account, listed, listed.findLast(isKnown))));
    // Stored letters that are missing in `listed` count as deleted on the server. New ones cannot be among them: the account is
    // locked, so no other sync has stored any since `listed` was fetched.
    const stored = fastSync ? [] : dataBase.getPOP3MessageUIDs(account.id);
    const kept = fastSync ? [] : dataBase.getKeptPopMessages(account.id);
    const firstNew = listed.findLastIndex(isKnown) + 1;
    // Letters that the first sync of a mailbox finds are not announced to the user.
    this.hasNews = firstNew > 0 || dataBase.messageGetModSeq(account.id, inboxFolderId) > 0n;
    const isNew = ({ UID }: PopMessage, place: number) =>
      place >= firstNew || Boolean(putOff.get(account.id)?.has(UID));
    await this.fetchMissing(session, listed.filter(isNew));
    this.hasNews = false;
    dataBase.messageSetModSeq(account.id, inboxFolderId, 1n);
    if (fastSync) return;
    await this.fetchMissing(
      session,
      listed.filter((message, place) => !isNew(message, place)),
    );
    await this.removeGone(session, stored);
    await deleteKeptLetters(session, kept, listed);
    await restorePopLetters(session, account.id, listed);
  }

  private readonly isStored = ({ UID }: PopMessage): boolean =>
    dataBase.checkMessageByPopUID(UID, this.task.account.id);

  private readonly isRefused = ({ UID }: PopMessage): boolean =>
    refused.get(this.task.account.id)?.has(UID) ?? false;

  private note(letters: Map<number, Set<string>>, { UID }: Pick<PopMessage, 'UID'>): void {
    const { id } = this.task.account;
    letters.set(id, (letters.get(id) ?? new Set()).add(UID));
  }

  private fetchMissing(session: POPSession, listed: readonly PopMessage[]): Promise<void> {
    return inTempSubfolder(async (folder) => {
      for await (const lot of batchLetters(this.fetchInTurn(session, listed, folder)))
        await this.store(session, lot);
    });
  }

  /** Yields the letters that are not stored, the newest first. */
  private async *fetchInTurn(
    session: POPSession,
    listed: readonly PopMessage[],
    folder: string,
  ): AsyncGenerator<Fetched> {
    const { account, fastSync, fetchLast, progress } = this.task;
    let [done, fetched, oldInARow] = [0, 0, 0];
    for await (const some of chunked(listed.toReversed()))
      for (const message of some) {
        if (isMailboxWanted(account.id)) {
          this.putOffRest(listed.slice(0, listed.length - done));
          return;
        }
        progress.count(++done, listed.length);
        if (!hasSameServer(session, account.id)) return;
        if (!fastSync && !this.hasNews && fetched > 0 && Date.now() > this.loginAt + LONG_MS) {
          this.goesOn = this.hasGoneOn = true;
          return;
        }
        const isStored = this.isStored(message);
        if (!isStored && this.hasGoneOn && this.inVain.has(message.UID)) continue;
        const letter = isStored ? undefined : await fetchLetter(session, message, folder);
        const header = letter && (await headerIn(letter));
        const isOld = letter ? this.isOld(header) : this.isStoredAsOld(message);
        if (letter && !(header && this.rememberIfOnlyCopy(session, message, header))) yield letter;
        if (letter && ++fetched === fetchLast) return;
        oldInARow = isOld ? oldInARow + 1 : 0;
        if (oldInARow === MANY_IN_A_ROW) return;
      }
  }

  /** Postpones new letters to the next sync, which then still announces them to the user. */
  private putOffRest(letters: readonly PopMessage[]): void {
    if (this.hasNews) for (const letter of letters) if (!this.isStored(letter)) this.note(putOff, letter);
  }

  private isStoredAsOld({ UID }: PopMessage): boolean {
    const date = dataBase.getMessageDateByPopUID(UID, this.task.account.id);
    return date !== undefined && date.getTime() < this.oldest;
  }

  /** Whether the letter is older than the account's `syncPeriod`. */
  private isOld(header: Buffer | undefined): boolean {
    const date = header && dateHeader(header);
    return date !== undefined && Date.parse(date) < this.oldest;
  }

  /**
   * Returns whether the letter is already stored as an only copy, and its server lists it again under another id. Stores this id.
   */
  private rememberIfOnlyCopy(session: POPSession, message: PopMessage, header: Buffer): boolean {
    const { id } = this.task.account;
    const letter = identityOf(message, header);
    return letter !== undefined && hasSameServer(session, id) && dataBase.rememberIfOnlyCopy(id, letter);
  }

  private async store(session: POPSession, lot: LetterBatch<PopMessage>): Promise<void> {
    if ('error' in lot) return this.take(session, [[lot, failedFetch(lot.error)]]);
    const { account, inboxFolderId: folderId } = this.task;
    // Do not store the letters: the account has another server now, which may use the same ids for other letters.
    if (!hasSameServer(session, account.id)) {
      this.hasUnstored = true;
      return;
    }
    const results = await savePop3Letters(session, { accountId: account.id, folderId }, lot);
    this.take(
      session,
      lot.map((letter, place) => [letter, results[place]!]),
    );
  }

  /** Records the results of letters. Throws the first error that ends the sync, such as a full disk. */
  private take(
    session: POPSession,
    results: readonly (readonly [Pick<PopMessage, 'UID'>, FetchAndSaveResult])[],
  ): void {
    const { account, inboxFolderId } = this.task;
    const final: ErrorMsg[] = [];
    for (const [message, { previewId, recievedInfo = [], suberrors, putOff: isPutOff }] of results) {
      if (previewId !== undefined) {
        this.recieved.push(message.UID);
        if (this.hasNews) this.news.push(...recievedInfo.map((info) => ({ ...info, previewId })));
        scheduleFolderRefresh(account.id, inboxFolderId);
      }
      const reason = suberrors.at(-1);
      const isRefused = previewId === undefined && reason !== undefined;
      this.hasUnstored ||= isRefused;
      this.refusedInARow = isRefused ? this.refusedInARow + 1 : 0;
      const endsRun = session.isDisconnected || this.refusedInARow === MANY_IN_A_ROW;
      if (reason && (endsRun || isDiskFull(reason))) {
        final.push(reason);
        continue;
      }
      if (isRefused) {
        this.note(isPutOff ? putOff : refused, message);
        this.inVain.add(message.UID);
      }
      this.suberrors.push(...suberrors);
    }
    if (final[0]) throw final[0];
  }

  /**
   * Deletes stored letters that the server no longer lists. Keeps them if the server deletes every fetched letter, or if they are
   * from a former server of the account: then these are the only copies.
   */
  private async removeGone(
    session: POPSession,
    stored: readonly Pick<PreviewRow, 'id' | 'popUID'>[],
  ): Promise<void> {
    const gone = stored.filter(({ popUID }) => !this.listed.has(popUID!));
    const areAllKept = gone.length > 0 && (await session.removesFetched());
    for await (const some of chunked(gone)) {
      // During this sync, the user may have chosen to keep some of these letters only on this computer.
      const letters = some.filter(({ id }) => !dataBase.getMessageIsLocal(id));
      const kept = letters.filter(({ popUID }) => areAllKept || isOfFormerServer(popUID!));
      const removed = letters.filter((letter) => !kept.includes(letter));
      dataBase.keepOnlyCopies(kept.map(({ id }) => id));
      await dataBase.removeMessages(removed.map(({ id }) => id));
      this.changed.push(...kept.map(({ popUID }) => popUID!));
      this.removed.push(...removed.map(({ popUID }) => popUID!));
    }
  }

  /** Also called after an error, because the letters stored before it need their rules and conversations too. */
  private async finish(status: boolean): Promise<MailSyncResult> {
    const { account, inboxFolderId } = this.task;
    await runWaitingRules(account);
    const { recieved, changed, removed } = this;
    const folderChanges = [{ folderId: inboxFolderId, recieved, changed, removed }];
    return {
      status,
      messagesRecieved: recieved.length,
      messagesChanged: changed.length,
      messagesRemoved: removed.length,
      recievedInfo: unreadArrivals(this.news),
      suberrors: [...this.suberrors, ...(await joinConversations())],
      profileChanges: { accountId: account.id, folderChanges, connErrorsCount: this.connErrorsCount },
    };
  }
}

const headerIn = async (letter: Fetched): Promise<Buffer | undefined> =>
  'error' in letter ? undefined : headerOf(await beginningOf(await wholeOf(letter), BEGINNING));

const fetchLetter = (session: POPSession, message: PopMessage, folder: string): Promise<Fetched> =>
  session.fetchMessage(message, folder).then(
    (source) => ({ ...message, ...source }),
    (error: unknown) => ({ ...message, error: error as MailError }),
  );
