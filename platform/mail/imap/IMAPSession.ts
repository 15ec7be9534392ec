import { MailError } from '../connection/MailError';
import { DEFAULT_MAIL_TIMEOUTS, type MailTimeouts, type MailServer } from '../connection/MailServer';
import { withCrlf } from '../mime/crlf';
import type { LetterSource } from '../mime/LetterSource';
import {
  append,
  appendFile,
  atom,
  BY_UID,
  fetchToFile,
  findLetters,
  goneError,
  identify,
  listMessages,
  fetchFolderNumbers,
  move,
  remove,
  storeFlags,
  storeFlagsOf,
} from './commands';
import { connectImap, imapFailure, type ImapClient } from './connect';
import { fetchLetters, firstBatchSize } from './fetchLetters';
import { DELETED, folderBits, permanentFlagBits, specialUseOf } from './flags';
import { decodeFolderPath, listedPath, encodeNameFor, withFolderName } from './folderPath';
import { createSpecialUseCheck } from './createSpecialUseCheck';
import type {
  FetchedLetter,
  FolderChanges,
  FolderNumbers,
  FolderStatus,
  MessageIdentity,
  NewPlace,
  NewPlaces,
  ServerFolder,
  ServerMessage,
  StoreFlagsKind,
} from './types';

/** Letters per search. Servers limit the length of a command. */
const SEARCHED_AT_ONCE = 25;

/**
 * One connection to an IMAP server. Commands run one after another; the first one logs in. If a command fails, it rejects with a
 * `MailError`. Once the connection breaks, all further commands reject at once.
 */
export class IMAPSession {
  private opening: Promise<ImapClient> | undefined;
  private client: ImapClient | undefined;
  private last: Promise<unknown> = Promise.resolve();
  private isEnded = false;
  private isRefused = false;
  /** By folder path, the UIDVALIDITY that the caller knows; 0 once the server has changed it. */
  private readonly known = new Map<string, number>();
  private readonly pace = firstBatchSize();

  constructor(
    readonly server: MailServer,
    private readonly patience: MailTimeouts = DEFAULT_MAIL_TIMEOUTS,
  ) {}

  loginIfNeededAsync(): Promise<void> {
    return this.inTurn(async () => {});
  }

  /** Sends NOOPs while `work` runs, because servers close a connection that is idle for long. Other commands can run as well. */
  async stayingConnected<T>(work: () => Promise<T>): Promise<T> {
    const timer = setInterval(() => {
      // Errors need no handling: if the connection is broken, the next command rejects.
      this.noop().catch(() => {});
    }, this.patience.silenceMs / 3);
    try {
      return await work();
    } finally {
      clearInterval(timer);
    }
  }

  /** False before the login, like all capabilities. */
  get isQResyncEnabled(): boolean {
    return this.client?.enabled.has('QRESYNC') ?? false;
  }

  get capabilityCreateSpecialUse(): boolean {
    return this.client?.capabilities.has('CREATE-SPECIAL-USE') ?? false;
  }

  get isDisconnected(): boolean {
    return !this.client || this.client.isClosed;
  }

  /** Whether the session is useless: it was ended, its connection broke, or the login failed. */
  get isOver(): boolean {
    return this.isEnded || this.isRefused || Boolean(this.client?.isClosed);
  }

  /**
   * Forgets the UIDVALIDITY of all folders, which may be outdated when an idle session is reused. Then call `folderStatusAsync`
   * before other commands.
   */
  forgetFolders(): void {
    this.known.clear();
  }

  /** Rejects if the connection is broken; the library's own `noop` hides that. */
  noop(): Promise<void> {
    return this.inTurn(async (client) => (await client.exec('NOOP')).next());
  }

  /** Rejects if the list has no inbox, because it is incomplete: the caller would take the missing folders for deleted ones. */
  fetchAllFoldersAsync(): Promise<ServerFolder[]> {
    return this.inTurn(async (client) => {
      const listed = await client.list();
      const isPurposeKnown = createSpecialUseCheck(listed);
      const folders = listed.map((folder) => ({
        path: listedPath(client, folder),
        flags: folderBits([
          ...folder.flags,
          ...(folder.specialUse && isPurposeKnown(folder) ? [folder.specialUse] : []),
          ...(folder.path === 'INBOX' ? ['\\Inbox'] : []),
        ]),
      }));
      if (folders.some(({ path }) => path === 'INBOX')) return folders;
      throw new MailError('refused', `${this.server.hostname}: список папок неполон`);
    });
  }

  /**
   * Reopens the folder, as only then the server reports its current state, and remembers its UIDVALIDITY. If that changes,
   * commands for the folder reject with `renumbered` until this is called again.
   */
  folderStatusAsync(path: string): Promise<FolderStatus> {
    return this.inTurn(async (client) => {
      const folder = await withFolderName(client, path, (name) => client.mailboxOpen(name));
      const uidValidity = Number(folder.uidValidity);
      this.known.set(path, uidValidity);
      return {
        uidNext: folder.uidNext,
        uidValidity,
        highestModSeqValue: folder.noModseq ? 0n : (folder.highestModseq ?? 0n),
        keptFlags: permanentFlagBits(folder.permanentFlags),
      };
    });
  }

  /** The state of all folders by path, as far as the server reports it without opening them. */
  folderNumbersAsync(): Promise<ReadonlyMap<string, FolderNumbers>> {
    return this.inTurn(fetchFolderNumbers);
  }

  /** Changes since a MODSEQ. Only for folders with a MODSEQ, on servers with QRESYNC. */
  syncMessagesByUIDAsync(path: string, modSeq: bigint): Promise<FolderChanges> {
    return this.inFolder(path, async (client) => {
      const vanishedMessages: number[] = [];
      const note = ({ uid }: { uid?: number }) => void (uid && vanishedMessages.push(uid));
      client.on('expunge', note);
      try {
        return { modifiedOrAddedMessages: await listMessages(client, '1:*', modSeq || 1n), vanishedMessages };
      } finally {
        client.off('expunge', note);
      }
    });
  }

  /** The letters with UIDs from `first` to `last`, both included, sorted by UID. */
  async fetchMessagesByUIDAsync(path: string, first: number, last: number): Promise<ServerMessage[]> {
    if (last < first) return [];
    const found = await this.inFolder(path, (client) => listMessages(client, `${first}:${last}`));
    return found.filter(({ uid }) => uid >= first && uid <= last);
  }

  /** Returns part of the letter's source; less than `maxLength` at the end of the letter. */
  fetchPieceAsync(path: string, uid: number, start: number, maxLength: number): Promise<Uint8Array> {
    return this.inFolder(path, async (client) => {
      const letter = await client.fetchOne(String(uid), { source: { start, maxLength } }, BY_UID);
      if (!letter) throw goneError(client, uid);
      return letter.source ?? new Uint8Array();
    });
  }

  /** Returns the Message-ID, size and flags of these letters, without those that are no longer in the folder. */
  identifyManyAsync(path: string, uids: readonly number[]): Promise<MessageIdentity[]> {
    return this.inFolder(path, (client) => identify(client, uids));
  }

  /** Finds the letters with this Message-ID. If it is empty, finds letters without one that have this size. */
  async findMessagesAsync(path: string, messageId: string, size: number): Promise<MessageIdentity[]> {
    const found = await this.findManyAsync(path, [{ messageId, size }]);
    return found.filter((letter) => letter.messageId === messageId);
  }

  /**
   * Returns the wanted letters, and possibly others, which the caller has to filter out. One search for many letters saves the
   * server from scanning a large folder for each.
   */
  findManyAsync(
    path: string,
    wanted: readonly Pick<MessageIdentity, 'messageId' | 'size'>[],
  ): Promise<MessageIdentity[]> {
    return this.inFolder(path, async (client) => {
      // Without this, the server may not report letters that other programs have added since the folder was opened.
      await client.noop();
      const found: MessageIdentity[] = [];
      for (let start = 0; start < wanted.length; start += SEARCHED_AT_ONCE)
        found.push(...(await findLetters(client, wanted.slice(start, start + SEARCHED_AT_ONCE))));
      return found;
    });
  }

  fetchMessageByUIDAsync(path: string, uid: number): Promise<Uint8Array> {
    return this.inFolder(path, async (client) => {
      const letter = await client.fetchOne(String(uid), { source: true }, BY_UID);
      if (!letter || !letter.source?.length) throw goneError(client, uid);
      return letter.source;
    });
  }

  /** For letters too large for memory. The file must not exist yet. */
  fetchMessageToFileAsync(path: string, uid: number, file: string): Promise<void> {
    return this.inFolder(path, (client) => fetchToFile(client, uid, file));
  }

  /**
   * Fetches small letters in batches, and large ones into files in `folder`, which the caller deletes. Deleted letters are left
   * out; a letter that the server cannot return has an `error`. The next batch is fetched while the caller uses the last one, and
   * other commands can run in between.
   */
  fetchLetters(path: string, uids: readonly number[], folder: string): AsyncGenerator<FetchedLetter> {
    return fetchLetters((work) => this.inFolder(path, work), uids, folder, this.pace);
  }

  /** Flags that the folder does not support are ignored. */
  storeFlagsByUIDAsync(path: string, uid: number, kind: StoreFlagsKind, flags: number): Promise<void> {
    return this.inFolder(path, (client) => storeFlagsOf(client, uid, kind, flags));
  }

  /** Like `storeFlagsByUIDAsync` for many letters, but ignores deleted ones. */
  storeFlagsOfManyAsync(
    path: string,
    uids: readonly number[],
    kind: StoreFlagsKind,
    flags: number,
  ): Promise<void> {
    return this.inFolder(path, async (client) => void (await storeFlags(client, uids, kind, flags)));
  }

  /** Never sets the flag \Deleted: the next program that expunges the folder would delete the letter. */
  appendMessageAsync(path: string, letter: LetterSource, flags: number, date?: Date): Promise<NewPlace> {
    const target = { path, flags: flags & ~DELETED, date };
    return this.inTurn((client) =>
      'file' in letter
        ? appendFile(client, target, letter.file)
        : append(client, target, withCrlf(letter.content)),
    );
  }

  /** Moves one letter. If the server does not support MOVE, copies the letter and then deletes the original. */
  async moveMessagesAsync(from: string, uid: number, to: string): Promise<NewPlace> {
    return (await this.moveManyAsync(from, [uid], to)).get(uid) ?? { uid: 0, uidValidity: 0 };
  }

  /** Moves up to some hundred letters. Servers limit the length of a command. */
  moveManyAsync(from: string, uids: readonly number[], to: string): Promise<NewPlaces> {
    return this.inFolder(from, (client) => move(client, uids, to));
  }

  /** Deletes only this letter, not others that are flagged as \Deleted. Succeeds if it is already deleted. */
  deleteMessageAsync(path: string, uid: number): Promise<void> {
    return this.deleteManyAsync(path, [uid]);
  }

  /** Like `deleteMessageAsync`, for up to some hundred letters. */
  deleteManyAsync(path: string, uids: readonly number[]): Promise<void> {
    return this.inFolder(path, (client) => remove(client, uids));
  }

  /**
   * Creates a folder for the special use of this flag, such as \Sent. Some servers silently create an ordinary folder instead, so
   * check the list of folders afterwards.
   */
  createSpecialFolder(path: string, flag: number): Promise<void> {
    return this.inTurn(async (client) => {
      const purpose = specialUseOf(flag);
      const use = purpose ? [[atom('USE'), [atom(purpose)]]] : [];
      (await client.exec('CREATE', [atom(encodeNameFor(client, path)), ...use])).next();
      await withFolderName(client, path, (name) => client.mailboxSubscribe(name));
    });
  }

  deleteFolder(path: string): Promise<void> {
    return this.inTurn(
      async (client) => void (await withFolderName(client, path, (name) => client.mailboxDelete(name))),
    );
  }

  /** Ends the session after its pending commands. Never rejects, and deletes no letters that are flagged as \Deleted. */
  async disconnectAsync(): Promise<void> {
    this.isEnded = true;
    await this.last;
    await this.client?.logout().catch(() => {});
  }

  /** Whether `folderStatusAsync` was called for the folder, and its letters have kept their UIDs since. */
  isFolderKnown(path: string): boolean {
    return this.uidValidityOf(path) !== 0;
  }

  /** The UIDVALIDITY from the last `folderStatusAsync`; 0 if it was not called yet, or if the letters have new UIDs since. */
  uidValidityOf(path: string): number {
    return this.known.get(path) ?? 0;
  }

  private inFolder<T>(path: string, work: (client: ImapClient) => Promise<T>): Promise<T> {
    return this.inTurn(async (client) => {
      const folder = decodeFolderPath(path);
      const isOpen = client.mailbox && client.mailbox.path === folder;
      if (!isOpen) {
        const uidValidity = Number(
          (await withFolderName(client, path, (name) => client.mailboxOpen(name))).uidValidity,
        );
        if (uidValidity !== (this.known.get(path) ?? uidValidity)) this.known.set(path, 0);
      }
      if (this.known.get(path) !== 0) return work(client);
      const { hostname } = this.server;
      throw new MailError('renumbered', `${hostname}: письма папки ${folder} пронумерованы заново`);
    });
  }

  private inTurn<T>(work: (client: ImapClient) => Promise<T>): Promise<T> {
    const { hostname } = this.server;
    if (this.isEnded) return Promise.reject(new MailError('connection', `${hostname}: соединение закрыто`));
    const turn = this.last.then(async () => {
      try {
        this.opening ??= connectImap(this.server, this.patience);
        this.opening.catch(() => (this.isRefused = true));
        this.client = await this.opening;
        return await work(this.client);
      } catch (error) {
        throw imapFailure(error, hostname);
      }
    });
    this.last = turn.catch(() => {});
    return turn;
  }
}
