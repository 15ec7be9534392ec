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
  gone,
  identify,
  listMessages,
  listNumbers,
  move,
  remove,
  storeFlags,
  storeFlagsOf,
} from './commands';
import { connectImap, imapFailure, type ImapClient } from './connect';
import { fetchLetters, startingPace } from './fetchLetters';
import { DELETED, folderBits, keptBits, specialUseOf } from './flags';
import { decodeFolderPath, listedPath, nameFor, withName } from './folderPath';
import { purposesKnownBy } from './folderPurposes';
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

/** Servers do not take commands of any length. */
const SEARCHED_AT_ONCE = 25;

/**
 * One connection to an IMAP server. It logs in with its first command, and commands go one after another, whoever gives
 * them. Refusals are thrown as `MailError`. Once the connection is broken, every further command fails at once.
 */
export class IMAPSession {
  private opening: Promise<ImapClient> | undefined;
  private client: ImapClient | undefined;
  private last: Promise<unknown> = Promise.resolve();
  private isEnded = false;
  private isRefused = false;
  /** The UIDVALIDITY under which the caller knows the letters of a folder; 0 once the server has another one. */
  private readonly known = new Map<string, number>();
  private readonly pace = startingPace();

  constructor(
    readonly server: MailServer,
    private readonly patience: MailTimeouts = DEFAULT_MAIL_TIMEOUTS,
  ) {}

  loginIfNeededAsync(): Promise<void> {
    return this.inTurn(async () => {});
  }

  /**
   * Runs work that leaves the connection alone for long: one on which nothing is said breaks off. Commands may be given
   * meanwhile.
   */
  async stayingConnected<T>(work: () => Promise<T>): Promise<T> {
    const timer = setInterval(() => {
      // Whoever needs the connection next is told that it has broken.
      this.noop().catch(() => {});
    }, this.patience.silenceMs / 3);
    try {
      return await work();
    } finally {
      clearInterval(timer);
    }
  }

  /** Known after the login, like all that the server offers. */
  get isQResyncEnabled(): boolean {
    return this.client?.enabled.has('QRESYNC') ?? false;
  }

  get capabilityCreateSpecialUse(): boolean {
    return this.client?.capabilities.has('CREATE-SPECIAL-USE') ?? false;
  }

  get isDisconnected(): boolean {
    return !this.client || this.client.isClosed;
  }

  /** Nothing more can come of it: it was ended, its connection has broken, or the server has not let it in. */
  get isOver(): boolean {
    return this.isEnded || this.isRefused || Boolean(this.client?.isClosed);
  }

  /** For whoever takes over the session: the folders are to be asked for anew. */
  forgetFolders(): void {
    this.known.clear();
  }

  /** Fails when the connection has broken: the library's own method keeps that to itself. */
  noop(): Promise<void> {
    return this.inTurn(async (client) => (await client.exec('NOOP')).next());
  }

  /** Fails also for a list without an inbox: whoever compares folders would take the others for removed. */
  fetchAllFoldersAsync(): Promise<ServerFolder[]> {
    return this.inTurn(async (client) => {
      const listed = await client.list();
      const isPurposeKnown = purposesKnownBy(listed);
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
   * Opens the folder anew: only then its state is told as it is. From now on the caller knows its letters under this
   * UIDVALIDITY; after a new one every command fails until it is asked again.
   */
  folderStatusAsync(path: string): Promise<FolderStatus> {
    return this.inTurn(async (client) => {
      const folder = await withName(client, path, (name) => client.mailboxOpen(name));
      const uidValidity = Number(folder.uidValidity);
      this.known.set(path, uidValidity);
      return {
        uidNext: folder.uidNext,
        uidValidity,
        highestModSeqValue: folder.noModseq ? 0n : (folder.highestModseq ?? 0n),
        keptFlags: keptBits(folder.permanentFlags),
      };
    });
  }

  /** The state of all folders by their paths, as far as the server tells it without opening them. */
  folderNumbersAsync(): Promise<ReadonlyMap<string, FolderNumbers>> {
    return this.inTurn(listNumbers);
  }

  /** What has changed since a MODSEQ; only for folders that keep one on servers with QRESYNC. */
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

  /** The letters numbered from the first to the last, both included, in rising order. */
  async fetchMessagesByUIDAsync(path: string, first: number, last: number): Promise<ServerMessage[]> {
    if (last < first) return [];
    const found = await this.inFolder(path, (client) => listMessages(client, `${first}:${last}`));
    return found.filter(({ uid }) => uid >= first && uid <= last);
  }

  /** A piece of the letter, shorter where the letter ends. */
  fetchPieceAsync(path: string, uid: number, start: number, maxLength: number): Promise<Uint8Array> {
    return this.inFolder(path, async (client) => {
      const letter = await client.fetchOne(String(uid), { source: { start, maxLength } }, BY_UID);
      if (!letter) throw gone(client, uid);
      return letter.source ?? new Uint8Array();
    });
  }

  /** What tells letters from others; those that are no longer in the folder are missing. */
  identifyManyAsync(path: string, uids: readonly number[]): Promise<MessageIdentity[]> {
    return this.inFolder(path, (client) => identify(client, uids));
  }

  /** The folder's letters with this Message-ID; when it is empty, those of this size that have none. */
  async findMessagesAsync(path: string, messageId: string, size: number): Promise<MessageIdentity[]> {
    const found = await this.findManyAsync(path, [{ messageId, size }]);
    return found.filter((letter) => letter.messageId === messageId);
  }

  /** All letters of the folder that may be one of these: the server looks through a large folder once for many. */
  findManyAsync(
    path: string,
    wanted: readonly Pick<MessageIdentity, 'messageId' | 'size'>[],
  ): Promise<MessageIdentity[]> {
    return this.inFolder(path, async (client) => {
      // A folder that is open shows what others have put there only when it is asked for news.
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
      if (!letter || !letter.source?.length) throw gone(client, uid);
      return letter.source;
    });
  }

  /** For letters too large for the memory; the file must not be there yet. */
  fetchMessageToFileAsync(path: string, uid: number, file: string): Promise<void> {
    return this.inFolder(path, (client) => fetchToFile(client, uid, file));
  }

  /**
   * Fetches letters, many at once where they are small; large ones as files in the given folder, which are the caller's to
   * remove. Letters that have gone meanwhile are left out, and one that the server cannot give does not end the others.
   * Between two of them other commands may be given. The next ones are on their way while the last are used.
   */
  fetchLetters(path: string, uids: readonly number[], folder: string): AsyncGenerator<FetchedLetter> {
    return fetchLetters((work) => this.inFolder(path, work), uids, folder, this.pace);
  }

  /** Of the flags that are set the folder keeps those that it can. */
  storeFlagsByUIDAsync(path: string, uid: number, kind: StoreFlagsKind, flags: number): Promise<void> {
    return this.inFolder(path, (client) => storeFlagsOf(client, uid, kind, flags));
  }

  /** The same for many letters; those that have gone are no failure. */
  storeFlagsOfManyAsync(
    path: string,
    uids: readonly number[],
    kind: StoreFlagsKind,
    flags: number,
  ): Promise<void> {
    return this.inFolder(path, async (client) => void (await storeFlags(client, uids, kind, flags)));
  }

  /** Never puts the flag Deleted on the letter: the next program that cleans up there would take it away. */
  appendMessageAsync(path: string, letter: LetterSource, flags: number, date?: Date): Promise<NewPlace> {
    const target = { path, flags: flags & ~DELETED, date };
    return this.inTurn((client) =>
      'file' in letter
        ? appendFile(client, target, letter.file)
        : append(client, target, withCrlf(letter.content)),
    );
  }

  /** Moves one letter. On a server without MOVE it is copied, and deleted once the copy is there. */
  async moveMessagesAsync(from: string, uid: number, to: string): Promise<NewPlace> {
    return (await this.moveManyAsync(from, [uid], to)).get(uid) ?? { uid: 0, uidValidity: 0 };
  }

  /** The same for many letters at once: some hundred, for a command must not become too long. */
  moveManyAsync(from: string, uids: readonly number[], to: string): Promise<NewPlaces> {
    return this.inFolder(from, (client) => move(client, uids, to));
  }

  /** Deletes this letter alone, and none that others have marked. One that has gone already is no failure. */
  deleteMessageAsync(path: string, uid: number): Promise<void> {
    return this.deleteManyAsync(path, [uid]);
  }

  /** The same for some hundred letters at once. */
  deleteManyAsync(path: string, uids: readonly number[]): Promise<void> {
    return this.inFolder(path, (client) => remove(client, uids));
  }

  /** Asks for a folder with the purpose of the flag; whether it has got it, the list of folders tells. */
  createSpecialFolder(path: string, flag: number): Promise<void> {
    return this.inTurn(async (client) => {
      const purpose = specialUseOf(flag);
      const use = purpose ? [[atom('USE'), [atom(purpose)]]] : [];
      (await client.exec('CREATE', [atom(nameFor(client, path)), ...use])).next();
      await withName(client, path, (name) => client.mailboxSubscribe(name));
    });
  }

  deleteFolder(path: string): Promise<void> {
    return this.inTurn(
      async (client) => void (await withName(client, path, (name) => client.mailboxDelete(name))),
    );
  }

  /** Ends the session once its commands are done. It never fails, and nothing is deleted by it. */
  async disconnectAsync(): Promise<void> {
    this.isEnded = true;
    await this.last;
    await this.client?.logout().catch(() => {});
  }

  /** Whether the state of the folder has been asked for, and its letters still have their numbers. */
  isFolderKnown(path: string): boolean {
    return this.uidValidityOf(path) !== 0;
  }

  /** Under which UIDVALIDITY this session knows the letters of the folder; 0 when it does not know them. */
  uidValidityOf(path: string): number {
    return this.known.get(path) ?? 0;
  }

  private inFolder<T>(path: string, work: (client: ImapClient) => Promise<T>): Promise<T> {
    return this.inTurn(async (client) => {
      const folder = decodeFolderPath(path);
      const isOpen = client.mailbox && client.mailbox.path === folder;
      if (!isOpen) {
        const uidValidity = Number(
          (await withName(client, path, (name) => client.mailboxOpen(name))).uidValidity,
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
