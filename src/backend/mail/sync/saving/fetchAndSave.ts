import { MailError } from '../../../../../platform/mail/connection/MailError';
import type { IMAPSession } from '../../../../../platform/mail/imap/IMAPSession';
import type { ServerMessage } from '../../../../../platform/mail/imap/types';
import type { LetterSource } from '../../../../../platform/mail/mime/LetterSource';
import type { PopMessage, POPSession } from '../../../../../platform/mail/pop3/POPSession';
import { FolderFlag } from '../../../../constants';
import { messageOf } from '../../../failure';
import { inTempSubfolder } from '../../../files';
import { dataBase } from '../../../singletons';
import type { ServerFolder } from '../../server/serverFolders';
import { batchLetters, type LetterBatch } from './letterBatches';
import { NOTHING_TO_STORE, failedFetch, type FetchAndSaveResult, type Target } from './saveLetters';
import { isWorthThread } from './saveLettersInThread';
import { storeLetters, type Erase } from './storeLetters';
import { getFolderSyncState } from '../processing/allowedRuleActions';

export type { FetchAndSaveResult } from './saveLetters';

/** How many batches are stored in parallel: threads parse some while one writes to the database. */
const LOTS_AT_ONCE = 3;

/**
 * Fetches letters and stores them completely. Returns the results in the order of `entries`; without a `previewId`, this call has
 * not stored the letter. If the connection breaks, the first letter that is missing has the error.
 *
 * Calls `each` with the results of each batch, by UID. If `each` returns false, fetching stops.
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
    ...getFolderSyncState(folder.accountId, folder.id),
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
  const store = async (lot: LetterBatch<{ readonly uid: number }>): Promise<boolean> => {
    if ('error' in lot) return note([[lot.uid, notGiven(lot.error)]]);
    // Read the account again for each batch: in a large folder this takes long, and the user may have chosen to leave letters on
    // the server.
    const account = dataBase.getMailAccounts().find(({ id }) => id === folder.accountId) ?? target.account;
    const letters = lot.map((source) => {
      const { uid: UID } = source;
      return { UID, uidValidity, popUID: '', allFlags: flags.get(UID), source };
    });
    const stored = await storeLetters({ ...target, account }, letters, erase);
    return note(lot.map(({ uid }, index) => [uid, stored[index]!]));
  };
  const fetch = async (folderForFiles: string) => {
    const letters = session.fetchLetters(folder.name, [...flags.keys()], folderForFiles);
    const lots = new Lots();
    try {
      for await (const lot of batchLetters(letters, () => lots.isMoreWanted))
        await lots.add(store(lot), isSmall(lot));
    } finally {
      await lots.end();
    }
  };
  try {
    await inTempSubfolder(fetch);
  } catch (error) {
    const missing = entries.find(({ uid }) => !results.has(uid));
    if (missing) await note([[missing.uid, { ...failedFetch(error), putOff: 'rest' }]]);
  }
  return entries.map(({ uid }) => results.get(uid) ?? NOTHING_TO_STORE);
}

function notGiven(error: MailError): FetchAndSaveResult {
  // If another program has deleted the letter, that is no error.
  if (error.failure === 'gone') return NOTHING_TO_STORE;
  return error.failure === 'busy' ? { ...failedFetch(error), putOff: 'letter' } : failedFetch(error);
}

const isSmall = (lot: LetterBatch<{ readonly uid: number }>): boolean =>
  !('error' in lot) && lot.every((letter) => 'content' in letter);

/** Limits how many batches are stored at once. Fetching stops if one fails or no more letters are wanted. */
class Lots {
  private readonly underWay = new Set<Promise<void>>();
  private readonly failures: unknown[] = [];
  private isWanted = true;

  get isMoreWanted(): boolean {
    return this.isWanted && this.failures.length === 0;
  }

  /** Waits until another batch may start. A large letter needs much memory, so no batch starts while it is being stored. */
  async add(lot: Promise<boolean>, isSmall: boolean): Promise<void> {
    const done = lot
      .then(
        (isWanted) => void (this.isWanted &&= isWanted),
        (error: unknown) => void this.failures.push(error),
      )
      .finally(() => this.underWay.delete(done));
    this.underWay.add(done);
    if (!isSmall) await done;
    while (this.underWay.size >= (isWorthThread() ? LOTS_AT_ONCE : 1)) await Promise.race(this.underWay);
  }

  /** Waits for all batches and then throws the first error. */
  async end(): Promise<void> {
    await Promise.all(this.underWay);
    if (this.failures.length > 0) throw this.failures[0];
  }
}

/** Marks the deletion from the server as done, unless another action on the letter has begun. */
function settleErased({ previewId, UID }: Parameters<Erase>[0][number]): void {
  const letter = dataBase.getUnsettledMessage(previewId);
  if (letter?.movingTo === null && letter.UID === UID) dataBase.markAsSettled(previewId);
}

/**
 * Stores letters that were fetched from a POP3 server. If the account is set to delete fetched letters from the server, that
 * happens when the session ends.
 */
export async function savePop3Letters(
  session: POPSession,
  { accountId, folderId }: { readonly accountId: number; readonly folderId: number },
  letters: readonly (PopMessage & LetterSource)[],
): Promise<FetchAndSaveResult[]> {
  // A POP3 mailbox may also contain sent letters, so its folder counts as Inbox and as Sent.
  const folderFlags = FolderFlag.FolderFlagInbox | FolderFlag.FolderFlagSentMail;
  const indexes = new Map(letters.map(({ UID, index }) => [UID, index]));
  const erase: Erase = async (stored) => {
    const failures: unknown[] = [];
    for (const { previewId } of stored) {
      const index = indexes.get(dataBase.getPopUidById(previewId) ?? '');
      if (index) await session.deleteMessage(index).catch((error: unknown) => failures.push(error));
    }
    const [error] = failures;
    if (!error) return;
    const status = error instanceof MailError ? error.status : messageOf(error);
    throw new Error(`Ошибка удаления сообщения через POP3. Код ошибки: ${status}`, { cause: error });
  };
  try {
    const account = dataBase.getMailAccount(accountId);
    return await storeLetters(
      { account, folderId, folderFlags, lastUid: 0 },
      letters.map((source) => ({ popUID: source.UID, allFlags: 0, source })),
      erase,
    );
  } catch (error) {
    return letters.map(() => failedFetch(error));
  }
}
