import type { ServerMessage } from '../../../../platform/mail/imap/types';
import type { IMAPSession } from '../../../../platform/mail/imap/IMAPSession';
import type { POPSession } from '../../../../platform/mail/pop3/POPSession';
import type { ErrorMsg } from '../../../types/errors';
import type { RecievedInfo } from '../../../types/mailResults';
import { notYet } from '../notYet';
import type { ServerFolder } from '../server/serverFolders';

export interface FetchAndSaveResult {
  /** Failures never end a synchronisation: they stand in `suberrors`. */
  readonly status: true;
  readonly suberrors: readonly ErrorMsg[];
  /** The letter is older than the account keeps letters; it is stored all the same. */
  readonly dateRestrictionReached: boolean;
  /** Only of a letter that was stored. */
  readonly recievedInfo?: readonly RecievedInfo[];
  readonly previewId?: number;
}

/** Fetches letters and stores them with all that belongs to them; gives what came of each, in their order. */
export const fetchAndSaveImapMessages = (
  _session: IMAPSession,
  _folder: ServerFolder,
  _entries: readonly ServerMessage[],
): Promise<FetchAndSaveResult[]> => notYet('fetchAndSaveImapMessages');

export const fetchAndSavePop3Message = (
  _session: POPSession,
  _accountId: number,
  _folderId: number,
  _entry: { readonly index: number; readonly UID: string },
): Promise<FetchAndSaveResult> => notYet('fetchAndSavePop3Message');
