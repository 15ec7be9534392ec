import { previewToMail } from '../../../shared/mailMessages';
import { groupByKey } from '../../../shared/lists';
import type { ErrorMsg } from '../../../types/errors';
import type { MailMessage } from '../../../types/mailMessage';
import type { MessageRef } from '../../../types/mailRequests';
import type { MailOperationResult } from '../../../types/mailResults';
import { invokeBackend } from '../../requests/invokeBackend';
import type { AppThunk } from '../../state';
import { recordsOf } from '../../user/tellFailure';
import { applySyncChanges } from '../folders/synchronise';
import { messagesActions } from '../messagesSlice';
import { MAIL_ROUTE, type MailFolderEntry } from '../messagesState';
import { inPortions, portionsOf } from './inPortions';

export interface FolderTarget {
  readonly targetAccountId: number;
  readonly targetFolderId: number;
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
  [...groupByKey(refsOf(letters), ({ accountId }) => accountId)].sort(([one], [other]) => one - other);

const hasTakenAway = (result: MailOperationResult | undefined): boolean =>
  result?.profileChanges?.folderChanges.some(({ removed }) => removed.length > 0) ?? false;

interface TakingAway {
  readonly route: string;
  readonly name: string;
  readonly total: number;
  readonly portions: Parameters<typeof inPortions>[1];
  readonly targetFolderId?: number;
  readonly work: (accountId: number, letters: readonly MessageRef[]) => Promise<Answer>;
}

/**
 * Takes letters out of the lists and has them moved or deleted; then all is shown as the store has it. So letters that could
 * not be moved come back, and the reason is told.
 */
const takeAway =
  ({ portions, targetFolderId, work, ...about }: TakingAway): AppThunk<Promise<boolean>> =>
  (dispatch) =>
    dispatch(
      inPortions(about, portions, async (letters) => {
        dispatch(messagesActions.beginRemoval({ letters, targetFolderId }));
        try {
          const answers = await Promise.all(
            byAccount(letters).map(([accountId, refs]) =>
              // What one account fails with, or waits for, keeps no other from its turn.
              work(accountId, refs).catch((error: unknown): Answer => ({
                results: [undefined],
                errorMsgs: recordsOf(error),
              })),
            ),
          );
          const results = answers.flatMap((answer) => answer.results);
          dispatch(applySyncChanges(results));
          const failures = [
            ...answers.flatMap(({ errorMsgs }) => errorMsgs),
            ...results.flatMap((result) => result?.suberrors ?? []),
          ];
          const hasFailed = failures.length > 0 || results.some((result) => !result?.status);
          return { failures, isHopeless: hasFailed && !results.some(hasTakenAway) };
        } finally {
          dispatch(messagesActions.endRemoval());
          dispatch(messagesActions.setNeedToRefreshFolders(true));
        }
      }),
    );

export const moveLetters = (
  route: string,
  letters: readonly MailMessage[],
  { targetAccountId, targetFolderId }: FolderTarget,
): AppThunk<Promise<boolean>> =>
  takeAway({
    route,
    name: 'Перемещение писем',
    total: letters.length,
    portions: portionsOf(letters),
    targetFolderId,
    async work(accountId, refs) {
      if (accountId === targetAccountId) {
        const request = { messagesToMove: refs, targetFolderId, accountId };
        const { data, errorMsgs = [] } = await invokeBackend('movingMessagesToFolders', request);
        return { results: [data], errorMsgs };
      }
      // Its failures are told to the whole window by the worker.
      const { data = [] } = await invokeBackend('moveMessagesBetweenAccounts', {
        previewIds: refs.map(({ id }) => id),
        targetAccountId,
        targetFolderId,
        sourceAccountId: accountId,
        sourceFolderId: refs[0]!.folderId,
      });
      return { results: data.map((result) => ({ ...result, suberrors: [] })), errorMsgs: [] };
    },
  });

const DELETING = 'Удаление писем';

const deleteForEver = async (accountId: number, refs: readonly MessageRef[]): Promise<Answer> => {
  const request = { accountId, folderId: refs[0]!.folderId, messagesToRemove: refs };
  const { data, errorMsgs = [] } = await invokeBackend('deleteMessage', request);
  return { results: [data], errorMsgs };
};

/** For ever, on the server and here. */
export const deleteLetters = (route: string, letters: readonly MailMessage[]): AppThunk<Promise<boolean>> =>
  takeAway({
    route,
    name: DELETING,
    total: letters.length,
    portions: portionsOf(letters),
    work: deleteForEver,
  });

const PAGE = 200;

/** All letters of a folder, a page at a time while they are being deleted: those that stay are passed over. */
async function* lettersOfFolder({ accountId, id: folderId }: MailFolderEntry) {
  const known = new Set<number>();
  for (let offset = 0; ;) {
    const rows = await invokeBackend('getMessages', { accountId, folderId, offset, count: PAGE });
    if (rows.length === 0) return;
    const letters = previewToMail(rows).filter(({ id }) => !known.has(id));
    offset += rows.length - letters.length;
    for (const { id } of letters) known.add(id);
    if (letters.length > 0) yield letters;
  }
}

/** For ever, with the letters that were never in view. */
export const emptyFolder = (folder: MailFolderEntry): AppThunk<Promise<boolean>> =>
  takeAway({
    route: MAIL_ROUTE,
    name: DELETING,
    total: folder.messageCount ?? 0,
    portions: lettersOfFolder(folder),
    work: deleteForEver,
  });
