import type { IMAPSession } from '../../../../../platform/mail/imap/IMAPSession';
import type { FolderNumbers } from '../../../../../platform/mail/imap/types';
import type { RunFailures } from '../RunFailures';

/** A server may say nothing until it has looked into all folders, and the session waits only so long. */
const MOST_TOLD = 200;
/** Accounts whose connection has broken over that question: from then on their folders are opened, as on any other server. */
const unasked = new Set<number>();

/** The state of an account's folders by their paths, where the server tells it of so many at once. */
export async function fetchFolderStatuses(
  session: IMAPSession,
  accountId: number,
  folderCount: number,
  failures: RunFailures,
): Promise<ReadonlyMap<string, FolderNumbers> | undefined> {
  if (folderCount <= 1 || folderCount > MOST_TOLD || unasked.has(accountId)) return undefined;
  try {
    return await session.folderNumbersAsync();
  } catch (error) {
    // A server that only refuses to tell them has its folders opened.
    if (!session.isDisconnected) return undefined;
    unasked.add(accountId);
    failures.add([error], 'Не удалось получить статус папок');
    return undefined;
  }
}
