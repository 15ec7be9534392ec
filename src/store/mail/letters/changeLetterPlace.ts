import { previewToMail } from '../../../shared/mail/mailMessages';
import { groupByKey } from '../../../shared/lists';
import { groupFoldersForDisplay } from '../../../shared/mail/mailFolderGroups';
import type { ErrorMsg } from '../../../types/errors';
import type { MailMessage } from '../../../types/mailMessage';
import type { MessageRef } from '../../../types/mailRequests';
import type { MailOperationResult } from '../../../types/mailResults';
import { invokeBackend } from '../../requests/invokeBackend';
import type { AppThunk } from '../../state';
import { toNotices } from '../../user/notifyFailure';
import { withFailureNotice } from '../../user/withFailureNotice';
import { applySyncChanges, renewOpened } from '../folders/synchronise';
import { messagesActions } from '../messagesSlice';
import { MAIL_ROUTE, type MailFolderEntry } from '../messagesState';
import { processInBatches, splitIntoBatches } from './processInBatches';
import { keepTicks } from './keepTicks';

export interface FolderTarget {
  readonly targetAccountId: number;
  readonly targetFolderId: number;
  /** The folder that the letters are moved out of; 0 or undefined if the list shows letters of several folders. */
  readonly shownFolderId?: number;
}

interface Answer {
  readonly results: readonly (MailOperationResult | undefined)[];
  readonly errorMsgs: readonly ErrorMsg[];
}

/** Converts letters to the references that requests to the backend worker use. */
export const refsOf = (letters: readonly MailMessage[]): MessageRef[] =>
  letters.map(({ id, Folder_ID, profileId, Message_ID, threadId }) => ({
    id,
    folderId: Folder_ID,
    accountId: profileId,
    messageId: Message_ID,
    threadId,
  }));

/** Groups letters by account, because each request is for one account. */
const byAccount = (letters: readonly MailMessage[]) =>
  [...groupByKey(letters, ({ profileId }) => profileId)].sort(([one], [other]) => one - other);

const removedOf = (results: Answer['results']): ReadonlySet<number | string> =>
  new Set(
    results.flatMap(
      (result) => result?.profileChanges?.folderChanges.flatMap(({ removed }) => removed) ?? [],
    ),
  );

interface TakingAway {
  readonly route: string;
  readonly name: string;
  readonly total: number;
  readonly portions: Parameters<typeof processInBatches>[1];
  /** Where the letters of an account are moved to; undefined if they are deleted. */
  readonly targetOf?: (accountId: number) => FolderTarget | undefined;
  readonly work: (accountId: number, letters: readonly MessageRef[]) => Promise<Answer>;
}

/**
 * Removes letters from the lists at once, then moves or deletes them with `work`. Letters for which that fails come back with
 * their ticks, and the reason is reported.
 */
const takeAway =
  ({ portions, targetOf, work, ...about }: TakingAway): AppThunk<Promise<boolean>> =>
  (dispatch) =>
    dispatch(
      processInBatches(about, portions, async (portion) => {
        const accounts = byAccount(portion).map(([accountId, letters]) => ({
          accountId,
          letters,
          target: targetOf?.(accountId),
        }));
        const tickReturned = dispatch(
          keepTicks(() => {
            for (const { letters, target } of accounts)
              dispatch(messagesActions.beginRemoval({ letters, targetFolderId: target?.targetFolderId }));
          }),
        );
        try {
          const answers = await Promise.all(
            accounts.map(({ accountId, letters }) =>
              // Catch failures here, so that the letters of other accounts are still moved or deleted.
              work(accountId, refsOf(letters)).catch((error: unknown): Answer => ({
                results: [undefined],
                errorMsgs: toNotices(error),
              })),
            ),
          );
          const results = answers.flatMap((answer) => answer.results);
          dispatch(applySyncChanges(results));
          // Update opened letters, because their tabs offer actions that depend on the folder.
          const ids = new Set(portion.map(({ id }) => id));
          dispatch(renewOpened(({ id }) => ids.has(id))).catch(console.error);
          const failures = [
            ...answers.flatMap(({ errorMsgs }) => errorMsgs),
            ...results.flatMap((result) => result?.suberrors ?? []),
          ];
          const hasFailed = failures.length > 0 || results.some((result) => !result?.status);
          const removed = removedOf(results);
          if (hasFailed) tickReturned(portion.filter(({ id }) => !removed.has(id)));
          return { failures, isHopeless: hasFailed && removed.size === 0 };
        } finally {
          for (const _ of accounts) dispatch(messagesActions.endRemoval());
          dispatch(messagesActions.setNeedToRefreshFolders(true));
        }
      }),
    );

async function moveTo(accountId: number, refs: readonly MessageRef[], target: FolderTarget): Promise<Answer> {
  const { targetAccountId, targetFolderId, shownFolderId } = target;
  if (accountId === targetAccountId) {
    const request = { messagesToMove: refs, targetFolderId, shownFolderId, accountId };
    const { data, errorMsgs = [] } = await invokeBackend('movingMessagesToFolders', request);
    return { results: [data], errorMsgs };
  }
  // The worker itself reports failures of moves between accounts, so `suberrors` is emptied below.
  const { data = [] } = await invokeBackend('moveMessagesBetweenAccounts', {
    previewIds: refs.map(({ id }) => id),
    targetAccountId,
    targetFolderId,
    sourceAccountId: accountId,
    sourceFolderId: refs[0]!.folderId,
  });
  const results = data.map((result) => ({ ...result, suberrors: [] }));
  return { results: results.length > 0 ? results : [undefined], errorMsgs: [] };
}

const moveEach = (
  route: string,
  letters: readonly MailMessage[],
  targetOf: (accountId: number) => FolderTarget,
): AppThunk<Promise<boolean>> =>
  takeAway({
    route,
    name: 'Перемещение писем',
    total: letters.length,
    portions: splitIntoBatches(letters),
    targetOf,
    work: (accountId, refs) => moveTo(accountId, refs, targetOf(accountId)),
  });

export const moveLetters = (
  route: string,
  letters: readonly MailMessage[],
  target: FolderTarget,
): AppThunk<Promise<boolean>> => moveEach(route, letters, () => target);

export const trashOf = (folders?: readonly MailFolderEntry[]): MailFolderEntry | undefined =>
  groupFoldersForDisplay(folders).trash[0];

/** Moves letters to the trash of their own accounts. All of these accounts must have one. */
export const throwAwayLetters =
  (route: string, letters: readonly MailMessage[]): AppThunk<Promise<boolean>> =>
  (dispatch, getState) => {
    const { folders } = getState().messages;
    return dispatch(
      moveEach(route, letters, (accountId) => ({
        targetAccountId: accountId,
        targetFolderId: trashOf(folders[accountId])!.id,
      })),
    );
  };

const deleteForEver = async (accountId: number, refs: readonly MessageRef[]): Promise<Answer> => {
  const request = { accountId, folderId: refs[0]!.folderId, messagesToRemove: refs };
  const { data, errorMsgs = [] } = await invokeBackend('deleteMessage', request);
  return { results: [data], errorMsgs };
};

/** Deletes letters for ever, on the server and on this device. */
export const deleteLetters = (route: string, letters: readonly MailMessage[]): AppThunk<Promise<boolean>> =>
  takeAway({
    route,
    name: 'Удаление писем',
    total: letters.length,
    portions: splitIntoBatches(letters),
    work: deleteForEver,
  });

/** Deletes all letters of a folder for ever, even those that were never in view. Letters that arrive during this stay. */
export const emptyFolder = ({ accountId, id: folderId }: MailFolderEntry): AppThunk<Promise<void>> =>
  withFailureNotice(MAIL_ROUTE, async (dispatch) => {
    const rows = await invokeBackend('getMessages', { accountId, folderId, isBrief: true });
    await dispatch(deleteLetters(MAIL_ROUTE, previewToMail(rows)));
  });
