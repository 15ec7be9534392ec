import type { IMAPSession } from '../../../../../platform/mail/imap/IMAPSession';
import type { FolderNumbers } from '../../../../../platform/mail/imap/types';
import type { RunFailures } from '../RunFailures';

/** With more folders than this, a single request for the state of all of them may take longer than the session's timeout. */
const MOST_TOLD = 200;
/**
 * Accounts whose connection broke while their server was asked for the state of all folders. Their folders are opened one by one
 * instead.
 */
const unasked = new Set<number>();

/**
 * Returns the state of all folders by path, fetched with one request. Undefined if that is not possible; the caller then opens
 * each folder.
 */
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
    // If the server only refuses the request, it is asked again in the next sync.
    if (!session.isDisconnected) return undefined;
    unasked.add(accountId);
    failures.add([error], 'Не удалось получить статус папок');
    return undefined;
  }
}
