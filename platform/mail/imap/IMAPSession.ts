import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import type { ListResponse } from 'imapflow';
import { MailError } from '../connection/MailError';
import { PATIENCE, type MailPatience, type MailServer } from '../connection/MailServer';
import { writeNewFile } from '../connection/writeNewFile';
import { withCrlf } from '../mime/crlf';
import { MAX_IN_MEMORY, type LetterSource } from '../mime/LetterSource';
import {
  append,
  appendFile,
  atom,
  BY_UID,
  fetchSized,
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
import { connectImap, imapFailure, isThrottled, type ImapClient } from './connect';
import { DELETED, folderBits, keptBits, specialUseOf } from './flags';
import { decodeFolderPath, listedPath, nameFor, withName } from './folderPath';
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

/** What is asked for at once: from a server far away small letters come by the hundred nearly as fast as one. */
const LETTERS_AT_ONCE = 500;
const BYTES_AT_ONCE = 4 << 20;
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

  constructor(
    readonly server: MailServer,
    private readonly patience: MailPatience = PATIENCE,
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
    return this.inFolder(path, async (client) => {
      const options = { uid: true, chunkSize: MAX_IN_MEMORY };
      const { content } = await client.download(String(uid), undefined, options);
      if (!content) throw gone(client, uid);
      await writeNewFile(file, content);
    });
  }

  /**
   * Fetches letters, many at once where they are small; large ones as files in the given folder, which are the caller's to
   * remove. Letters that have gone meanwhile are left out, and one that the server cannot give does not end the others.
   * Between two of them other commands may be given. The next ones are on their way while the last are used.
   */
  async *fetchLetters(path: string, uids: readonly number[], folder: string): AsyncGenerator<FetchedLetter> {
    for await (const letters of ahead(this.fetchGroups(path, uids, folder))) yield* letters;
  }

  private async *fetchGroups(
    path: string,
    uids: readonly number[],
    folder: string,
  ): AsyncGenerator<readonly FetchedLetter[]> {
    for (let start = 0; start < uids.length; start += LETTERS_AT_ONCE) {
      const wanted = uids.slice(start, start + LETTERS_AT_ONCE);
      const shown = await this.inFolder(path, (client) => fetchSized(client, wanted, {}));
      for (const group of groupBySize(inOrder(wanted, shown))) {
        const [{ uid, size }] = group;
        if (size > MAX_IN_MEMORY) yield [await this.fetchLarge(path, uid, join(folder, randomUUID()))];
        else
          yield await this.fetchSmall(
            path,
            group.map((letter) => letter.uid),
          );
      }
    }
  }

  private fetchLarge(path: string, uid: number, file: string): Promise<FetchedLetter> {
    return this.fetchMessageToFileAsync(path, uid, file).then(
      () => ({ uid, file }),
      async (error: MailError) => {
        const isThere = error.failure === 'gone' && (await this.identifyManyAsync(path, [uid])).length > 0;
        return isThere ? this.withoutBody(uid) : refusedLetter(uid, error);
      },
    );
  }

  /** The server shows the letter, and gives nothing of it. */
  private withoutBody(uid: number): FetchedLetter {
    const text = `${this.server.hostname}: сервер не отдаёт текст письма с номером ${uid}`;
    return { uid, error: new MailError('refused', text) };
  }

  private async fetchSmall(path: string, uids: readonly number[]): Promise<FetchedLetter[]> {
    try {
      const query = { uid: true, source: true };
      const found = await this.inFolder(path, (client) => client.fetchAll(uids.join(), query, BY_UID));
      const letters = found.flatMap(({ uid, source }) => (source?.length ? { uid, content: source } : []));
      // In between the server also tells of flags that others change, of letters whose text it gives as well.
      const given = new Set(letters.map(({ uid }) => uid));
      const shown = new Set(found.map(({ uid }) => uid));
      const empty = uids.filter((uid) => shown.has(uid) && !given.has(uid));
      // Of those that have just gone a server shows no more either.
      const bodiless = await this.identifyManyAsync(path, empty);
      return inOrder<FetchedLetter>(uids, [...letters, ...bodiless.map(({ uid }) => this.withoutBody(uid))]);
    } catch (error) {
      if (uids.length === 1) return [refusedLetter(uids[0]!, error as MailError)];
      if (!concernsLetter(error as MailError)) throw error;
      const letters: FetchedLetter[] = [];
      for (const uid of uids) letters.push(...(await this.fetchSmall(path, [uid])));
      return letters;
    }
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

/** Every mailbox has them, and what they are for shows in any language. */
const USUAL = new Set(['\\Sent', '\\Drafts', '\\Trash']);

/**
 * The library guesses from its name what a folder is for when the server marks none for the purpose. That counts for the usual
 * ones, and for all where the server marks no folder at all; never for folders within others: "Clients/Sent" is one of many.
 */
function purposesKnownBy(listed: readonly ListResponse[]): (folder: ListResponse) => boolean {
  const isMarked = ({ specialUse, specialUseSource }: ListResponse) =>
    Boolean(specialUse) && specialUseSource === 'extension';
  const marksNone = !listed.some(isMarked);
  return (folder) => {
    const { specialUse = '', parentPath = '' } = folder;
    if (isMarked(folder)) return true;
    return (marksNone || USUAL.has(specialUse)) && ['', 'INBOX'].includes(parentPath.toUpperCase());
  };
}

/** Has the next item made while the last one is in use. Whoever stops waits until nothing is being made any more. */
async function* ahead<Item>(items: AsyncGenerator<Item>): AsyncGenerator<Item> {
  let next = items.next();
  try {
    for (;;) {
      const { value, done } = await next;
      if (done) return;
      next = items.next();
      // A failure of the next item is told when its turn comes.
      next.catch(() => {});
      yield value as Item;
    }
  } finally {
    await next.catch(() => {});
    await items.return(undefined);
  }
}

/** Only a refusal concerns the one letter; whatever else goes wrong ends the run. */
const concernsLetter = (error: MailError): boolean =>
  ['refused', 'gone', 'busy'].includes(error.failure) && !isThrottled(error);

function refusedLetter(uid: number, error: MailError): FetchedLetter {
  if (concernsLetter(error)) return { uid, error };
  throw error;
}

type Sized = { readonly uid: number; readonly size: number };

/** Servers show letters in the order of their numbers, whatever they were asked for. */
function inOrder<Letter extends { readonly uid: number }>(
  wanted: readonly number[],
  shown: readonly Letter[],
): Letter[] {
  const found = new Map(shown.map((letter) => [letter.uid, letter]));
  return wanted.flatMap((uid) => found.get(uid) ?? []);
}

/** Large letters alone, small ones together. */
function groupBySize(letters: readonly Sized[]): [Sized, ...Sized[]][] {
  const groups: [Sized, ...Sized[]][] = [];
  let bytes = Infinity;
  for (const { uid, size } of letters) {
    const isLarge = size > MAX_IN_MEMORY;
    bytes += isLarge ? Infinity : size;
    if (bytes <= BYTES_AT_ONCE) groups.at(-1)!.push({ uid, size });
    else {
      groups.push([{ uid, size }]);
      bytes = isLarge ? Infinity : size;
    }
  }
  return groups;
}
