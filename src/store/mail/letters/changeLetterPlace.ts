import { previewToMail } from '../../../shared/mail/mailMessages';
import { groupByKey } from '../../../shared/lists';
import { groupFoldersForDisplay } from '../../../shared/mail/mailFolderGroups';
import type { ErrorMsg } from '../../../types/errors';
import type { MailMessage } from '../../../types/mailMessage';
import type { MessageRef } from '../../../types/mailRequests';
import type { MailOperationResult } from '../../../types/mailResults';
import { invokeBackend } from '../../requests/invokeBackend';
import type { AppThunk } from '../../state';
import { recordsOf } from '../../user/notifyFailure';
import { withFailureNotice } from '../../user/withFailureNotice';
import { applySyncChanges, renewOpened } from '../folders/synchronise';
import { messagesActions } from '../messagesSlice';
import { MAIL_ROUTE, type MailFolderEntry } from '../messagesState';
import { inPortions, portionsOf } from './inPortions';
import { keepTicks } from './keepTicks';

export interface FolderTarget {
  readonly targetAccountId: number;
  readonly targetFolderId: number;
  /** The folder that they are moved out of; 0 or nothing where letters of several are listed. */
  readonly shownFolderId?: number;
}

interface Answer {
  readonly results: readonly (MailOperationResult | undefined)[];
  readonly errorMsgs: readonly ErrorMsg[];
}

/** What letters are for the worker. */
export const refsOf = (letters: readonly MailMessage[]): MessageRef[] =>
  letters.map(({ id, Folder_ID, profileId, Message_ID, threadId }) => ({
    id,
    folderId: Folder_ID,
    accountId: profileId,
    messageId: Message_ID,
    threadId,
  }));

/** Letters of several accounts can stand in one list: each account is asked by itself. */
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
  readonly portions: Parameters<typeof inPortions>[1];
  /** Where the letters of an account go; nothing when they are deleted. */
  readonly targetOf?: (accountId: number) => FolderTarget | undefined;
  readonly work: (accountId: number, letters: readonly MessageRef[]) => Promise<Answer>;
}

/**
 * Takes letters out of the lists and has them moved or deleted; then all is shown as the store has it. So letters that could
 * not be moved come back with their ticks, and the reason is told.
 */
const takeAway =
  ({ portions, targetOf, work, ...about }: TakingAway): AppThunk<Promise<boolean>> =>
  (dispatch) =>
    dispatch(
      inPortions(about, portions, async (portion) => {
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
              // What one account fails with, or waits for, keeps no other from its turn.
              work(accountId, refsOf(letters)).catch((error: unknown): Answer => ({
                results: [undefined],
                errorMsgs: recordsOf(error),
              })),
            ),
          );
          const results = answers.flatMap((answer) => answer.results);
          dispatch(applySyncChanges(results));
          // Tabs offer what can be done with a letter where it is now.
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
  // Failures of moves between accounts are told to the whole window by the worker.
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
    portions: portionsOf(letters),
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

/** Moves letters to the trash of their own accounts, which all have one. */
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

/** For ever, on the server and here. */
export const deleteLetters = (route: string, letters: readonly MailMessage[]): AppThunk<Promise<boolean>> =>
  takeAway({
    route,
    name: 'Удаление писем',
    total: letters.length,
    portions: portionsOf(letters),
    work: deleteForEver,
  });

/** For ever: the letters that the folder has now, also those that were never in view. What comes into it meanwhile stays. */
export const emptyFolder = ({ accountId, id: folderId }: MailFolderEntry): AppThunk<Promise<void>> =>
  withFailureNotice(MAIL_ROUTE, async (dispatch) => {
    const rows = await invokeBackend('getMessages', { accountId, folderId, isBrief: true });
    await dispatch(deleteLetters(MAIL_ROUTE, previewToMail(rows)));
  });
