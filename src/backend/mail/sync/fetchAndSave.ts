import { rm } from 'node:fs/promises';
import { MailError } from '../../../../platform/mail/connection/MailError';
import type { IMAPSession } from '../../../../platform/mail/imap/IMAPSession';
import type { ServerMessage } from '../../../../platform/mail/imap/types';
import type { POPSession } from '../../../../platform/mail/pop3/POPSession';
import { FolderFlag } from '../../../constants';
import { messageOf } from '../../failure';
import { inTempSubfolder } from '../../files';
import { dataBase } from '../../singletons';
import type { ServerFolder } from '../server/serverFolders';
import {
  NOT_STORED,
  notStored,
  type FetchAndSaveResult,
  type FetchedLetter,
  type Target,
} from './saveLetters';
import { isAside } from './saveAside';
import { storeLetters, type Erase } from './storeLetters';
import { watchedFolder } from './whatRulesMay';

export type { FetchAndSaveResult } from './saveLetters';

/** What is stored at once: more would only need more memory. */
const LETTERS_AT_ONCE = 25;
const BYTES_AT_ONCE = 1 << 20;
/** So many lots are stored side by side: threads read some while one writes. */
const LOTS_AT_ONCE = 3;

/**
 * Fetches letters and stores them with all that belongs to them; gives what came of each, in their order. A letter without
 * a `previewId` has not been stored. When the connection breaks, the first letter that has not come says so.
 *
 * `each` is told what has come of some of them as soon as it is known; when it says false, no more are fetched.
 */
export async function fetchAndSaveImapMessages(
  session: IMAPSession,
  folder: ServerFolder,
  entries: readonly ServerMessage[],
  each: (results: ReadonlyMap<number, FetchAndSaveResult>) => Promise<boolean> = async () => true,
): Promise<FetchAndSaveResult[]> {
  const target: Target = {
    account: dataBase.getMailAccount(folder.accountId),
    folderId: folder.id,
    ...watchedFolder(folder.accountId, folder.id),
  };
  const flags = new Map(entries.map((entry) => [entry.uid, entry.flags]));
  const uidValidity = session.uidValidityOf(folder.name);
  const results = new Map<number, FetchAndSaveResult>();
  const erase: Erase = async (letters) => {
    await session.deleteManyAsync(
      folder.name,
      letters.map(({ UID }) => UID),
    );
    dataBase.transaction(() => letters.forEach(settleErased));
  };

  const note = (some: readonly (readonly [number, FetchAndSaveResult])[]): Promise<boolean> => {
    for (const [uid, result] of some) results.set(uid, result);
    return each(new Map(some));
  };
  const store = async (letters: readonly FetchedLetter[]): Promise<boolean> => {
    // Read anew: a large folder takes long, and meanwhile the user may have chosen to leave letters on the server.
    const account = dataBase.getMailAccounts().find(({ id }) => id === folder.accountId) ?? target.account;
    const stored = await storeLetters({ ...target, account }, letters, erase);
    return note(letters.map(({ UID }, index) => [UID!, stored[index]!]));
  };
  const fetch = async (folderForFiles: string) => {
    const waiting: FetchedLetter[] = [];
    let bytes = 0;
    const lots = new Lots();
    try {
      for await (const fetched of session.fetchLetters(folder.name, [...flags.keys()], folderForFiles)) {
        const { uid: UID } = fetched;
        if ('error' in fetched) {
          // Somebody may have deleted it meanwhile.
          const { failure } = fetched.error;
          const result = failure === 'gone' ? NOT_STORED : notStored(fetched.error);
          if (await note([[UID, failure === 'busy' ? { ...result, putOff: 'letter' } : result]])) continue;
          return;
        }
        const letter = { UID, uidValidity, popUID: '', allFlags: flags.get(UID), source: fetched };
        if ('file' in fetched) {
          const goesOn = await store([letter]);
          await rm(fetched.file);
          if (goesOn) continue;
          return;
        }
        waiting.push(letter);
        bytes += fetched.content.length;
        if (waiting.length < LETTERS_AT_ONCE && bytes < BYTES_AT_ONCE) continue;
        bytes = 0;
        if (!(await lots.add(store(waiting.splice(0))))) return;
      }
    } finally {
      if (waiting.length > 0) await lots.add(store(waiting));
      await lots.end();
    }
  };
  try {
    await inTempSubfolder(fetch);
  } catch (error) {
    const missing = entries.find(({ uid }) => !results.has(uid));
    if (missing) await note([[missing.uid, { ...notStored(error), putOff: 'rest' }]]);
  }
  return entries.map(({ uid }) => results.get(uid) ?? NOT_STORED);
}

/** Work under way, each of which tells whether more is wanted. */
class Lots {
  private readonly underWay = new Set<Promise<void>>();
  private readonly failures: unknown[] = [];
  private isWanted = true;

  /** Waits until there is room for more; false when no more is wanted. */
  async add(lot: Promise<boolean>): Promise<boolean> {
    const done = lot
      .then(
        (isWanted) => void (this.isWanted &&= isWanted),
        (error: unknown) => void this.failures.push(error),
      )
      .finally(() => this.underWay.delete(done));
    this.underWay.add(done);
    while (this.underWay.size >= (isAside() ? LOTS_AT_ONCE : 1)) await Promise.race(this.underWay);
    return this.isWanted && this.failures.length === 0;
  }

  /** Throws the first failure when all have ended. */
  async end(): Promise<void> {
    await Promise.all(this.underWay);
    if (this.failures.length > 0) throw this.failures[0];
  }
}

/** Unless somebody has begun something else with the letter meanwhile. */
function settleErased({ previewId, UID }: Parameters<Erase>[0][number]): void {
  const letter = dataBase.getUnsettledMessage(previewId);
  if (letter?.movingTo === null && letter.UID === UID) dataBase.markAsSettled(previewId);
}

/** What a POP3 server lists of a letter. */
interface PopEntry {
  readonly index: number;
  readonly UID: string;
  /** Unknown sizes count as large. */
  readonly size?: number;
}

/** The same for one letter of a POP3 account. What it erases goes from the server when the session ends. */
export async function fetchAndSavePop3Message(
  session: POPSession,
  accountId: number,
  folderId: number,
  { index, UID: popUID, size = Infinity }: PopEntry,
): Promise<FetchAndSaveResult> {
  const account = dataBase.getMailAccount(accountId);
  // Sent letters lie in the same mailbox.
  const folderFlags = FolderFlag.FolderFlagInbox | FolderFlag.FolderFlagSentMail;
  const erase: Erase = async () => {
    try {
      await session.deleteMessage(index);
    } catch (error) {
      const status = error instanceof MailError ? error.status : messageOf(error);
      throw new Error(`Ошибка удаления сообщения через POP3. Код ошибки: ${status}`, { cause: error });
    }
  };
  try {
    return await inTempSubfolder(async (folder) => {
      const source = await session.fetchMessage({ index, size }, folder);
      const letter = { popUID, allFlags: 0, source };
      const [result] = await storeLetters({ account, folderId, folderFlags, lastUid: 0 }, [letter], erase);
      return result!;
    });
  } catch (error) {
    return notStored(error);
  }
}
