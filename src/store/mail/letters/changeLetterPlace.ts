import { groupFoldersForDisplay } from '../../../shared/mailFolderGroups';
import type { ErrorMsg } from '../../../types/errors';
import type { MailMessage } from '../../../types/mailMessage';
import type { MessageRef } from '../../../types/mailRequests';
import type { LetterPlaceResult, MailOperationResult, ThreadsPlaceResult } from '../../../types/mailResults';
import { invokeBackend } from '../../requests/invokeBackend';
import type { AppThunk } from '../../state';
import { tellFailure } from '../../user/tellFailure';
import { refreshSavedLetters } from '../folders/refreshFolders';
import { applySyncChanges } from '../folders/synchronise';
import { messagesActions } from '../messagesSlice';
import { MAIL_ROUTE } from '../messagesState';
import { refsOf, selectIsGrouped } from './chosenLetters';

export interface FolderTarget {
  readonly targetAccountId: number;
  readonly targetFolderId: number;
}

interface Outcome {
  readonly results: readonly (MailOperationResult | undefined)[];
  readonly errorMsgs: readonly ErrorMsg[];
}

/** Letters of several accounts can stand in one list: each account is asked by itself. */
function byAccount(refs: readonly MessageRef[]): readonly (readonly [number, readonly MessageRef[]])[] {
  const accounts = [...new Set(refs.map(({ accountId }) => accountId))].sort((a, b) => a - b);
  return accounts.map((id) => [id, refs.filter(({ accountId }) => accountId === id)]);
}

/**
 * Takes the letters out of the lists, has them moved or deleted, and reads again what has changed. Letters that could not
 * be moved come back with that, and the reason is told.
 */
const takingAway =
  (
    route: string,
    letters: readonly MailMessage[],
    work: (refs: readonly (readonly [number, readonly MessageRef[]])[]) => Promise<Outcome>,
  ): AppThunk<Promise<void>> =>
  async (dispatch) => {
    try {
      const refs = await dispatch(refsOf(letters));
      dispatch(messagesActions.removeMessages([...letters, ...refs].map(({ id }) => id)));
      const { results, errorMsgs } = await work(byAccount(refs));
      dispatch(applySyncChanges(results));
      const failures = [...errorMsgs, ...results.flatMap((result) => result?.suberrors ?? [])];
      if (failures.length > 0) dispatch(tellFailure(route, failures));
    } catch (error) {
      dispatch(tellFailure(route, error));
    } finally {
      dispatch(messagesActions.markListsStale(undefined));
      dispatch(messagesActions.setNeedToRefreshFolders(true));
    }
  };

export const moveLetters = (
  route: string,
  letters: readonly MailMessage[],
  { targetAccountId, targetFolderId }: FolderTarget,
): AppThunk<Promise<void>> =>
  takingAway(route, letters, async (groups) => {
    const results: (MailOperationResult | undefined)[] = [];
    const errorMsgs: ErrorMsg[] = [];
    for (const [accountId, refs] of groups)
      if (accountId === targetAccountId) {
        const request = { messagesToMove: refs, targetFolderId, accountId };
        const answer = await invokeBackend('movingMessagesToFolders', request);
        results.push(answer.data);
        errorMsgs.push(...(answer.errorMsgs ?? []));
      } else {
        // Its failures are told to the whole window by the worker.
        const { data = [] } = await invokeBackend('moveMessagesBetweenAccounts', {
          previewIds: refs.map(({ id }) => id),
          targetAccountId,
          targetFolderId,
          sourceAccountId: accountId,
          sourceFolderId: refs[0]!.folderId,
        });
        results.push(...data.map((result) => ({ ...result, suberrors: [] })));
      }
    return { results, errorMsgs };
  });

/** For ever, on the server and here. */
export const deleteLetters =
  (route: string, letters: readonly MailMessage[]): AppThunk<Promise<void>> =>
  (dispatch, getState) =>
    dispatch(
      takingAway(route, letters, async (groups) => {
        const { folders } = getState().messages;
        const answers = [];
        for (const [accountId, messagesToRemove] of groups) {
          const trash = groupFoldersForDisplay(folders[accountId]).trash[0];
          const folderId = trash?.id ?? messagesToRemove[0]!.folderId;
          answers.push(await invokeBackend('deleteMessage', { accountId, folderId, messagesToRemove }));
        }
        return {
          results: answers.map(({ data }) => data),
          errorMsgs: answers.flatMap(({ errorMsgs = [] }) => errorMsgs),
        };
      }),
    );

/** All letters of the account's trash, also those that were never in view. */
export const emptyTrash =
  (accountId: number): AppThunk<Promise<void>> =>
  async (dispatch, getState) => {
    const trash = groupFoldersForDisplay(getState().messages.folders[accountId]).trash[0];
    if (!trash) return;
    const folderId = trash.id;
    try {
      const rows = await invokeBackend('getMessages', { accountId, folderId });
      const messagesToRemove = rows.map(({ id, messageId }) => ({ id, messageId, folderId, accountId }));
      const { data, errorMsgs = [] } = await invokeBackend('deleteMessage', {
        accountId,
        folderId,
        messagesToRemove,
      });
      dispatch(applySyncChanges([data]));
      const failures = [...errorMsgs, ...(data?.suberrors ?? [])];
      if (failures.length > 0) dispatch(tellFailure(MAIL_ROUTE, failures));
    } catch (error) {
      dispatch(tellFailure(MAIL_ROUTE, error));
    } finally {
      dispatch(messagesActions.markListsStale(undefined));
      dispatch(messagesActions.setNeedToRefreshFolders(true));
    }
  };

const isDone = ({ status, messagesChanged }: LetterPlaceResult | ThreadsPlaceResult): boolean =>
  status && Boolean(messagesChanged);

/** Keeps letters on this device alone, or puts them back on their servers. */
export const changeKeeping =
  (route: string, letters: readonly MailMessage[], isKeptHere: boolean): AppThunk<Promise<void>> =>
  async (dispatch, getState) => {
    const threadIds = letters.flatMap(({ threadId }) => threadId || []);
    const isGrouped = selectIsGrouped(getState()) && threadIds.length > 0;
    try {
      const refs = await dispatch(refsOf(letters));
      const results = isGrouped
        ? [await invokeBackend(isKeptHere ? 'removeThreadsFromServer' : 'appendThreadsToServer', threadIds)]
        : await invokeBackend(isKeptHere ? 'removeMessagesFromServer' : 'appendMessagesToServer', refs);
      if (results.some(isDone))
        dispatch(
          messagesActions.setMessagesIsLocal({
            ids: results.flatMap(changedIds),
            isLocal: isKeptHere,
          }),
        );
      await dispatch(refreshSavedLetters());
    } catch (error) {
      dispatch(tellFailure(route, error));
    } finally {
      dispatch(messagesActions.markListsStale(undefined));
    }
  };

function changedIds(result: LetterPlaceResult | ThreadsPlaceResult): number[] {
  const changes = 'folderChanges' in result ? [result.folderChanges] : [];
  const inProfile = 'profileChanges' in result ? (result.profileChanges?.folderChanges ?? []) : [];
  return [...changes, ...inProfile].flatMap((folder) => folder?.changed ?? []).map(Number);
}
