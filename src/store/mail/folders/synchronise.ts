import { previewToMail } from '../../../shared/mail/mailMessages';
import type { MailMessage } from '../../../types/mailMessage';
import type { MailOperationResult, MailSyncResult, ProfileChanges } from '../../../types/mailResults';
import type { CommonPushes } from '../../../types/messages';
import { invokeBackend } from '../../requests/invokeBackend';
import type { AppThunk } from '../../state';
import { notifyFailure } from '../../user/notifyFailure';
import { mailAccountsActions, selectAccount } from '../accounts/mailAccountsSlice';
import { followMoved } from '../letters/followMoved';
import { messagesActions } from '../messagesSlice';
import { MAIL_ROUTE } from '../messagesState';
import { notifyNewLetters } from './notifyNewLetters';

type SyncResult = Partial<MailSyncResult> & Pick<MailOperationResult, 'profileChanges'>;

/**
 * Results without counters (`undefined`) count as changes: they report actions such as moving a letter or storing it on its
 * server.
 */
const hasChanged = (result: SyncResult): boolean =>
  result.messagesRecieved !== 0 ||
  result.messagesChanged !== 0 ||
  result.messagesRemoved !== 0 ||
  Boolean(result.needToRefreshFolders);

const changesOf = (results: readonly (SyncResult | undefined)[]): readonly ProfileChanges[] =>
  results.flatMap((result) => result?.profileChanges ?? []);

/** Marks the lists of changed folders as stale, and increases the error count of accounts that could not be reached. */
export const applySyncChanges =
  (results: readonly (SyncResult | undefined)[]): AppThunk =>
  (dispatch) => {
    const changes = changesOf(results);
    if (changes.length === 0) return;
    dispatch(messagesActions.setMessageListChanges(changes));
    const failed = changes.filter(({ connErrorsCount }) => connErrorsCount);
    if (failed.length > 0) dispatch(mailAccountsActions.setNewErrorsCount(failed));
  };

/**
 * Whether only the backend worker checks the signer again (`reverifySigners`). It does so for letters with an outdated verdict
 * that are collapsed in their conversation. Expanded letters are checked by `verifyOrDecryptMessage`.
 */
const isJudgedByStore = ({ isSigned, isOutdated, reVerifyed, isBeingChecked }: MailMessage): boolean =>
  isSigned && Boolean(isOutdated) && !reVerifyed && !isBeingChecked;

/** Updates the folder, the receipts and the signer of opened letters from the database. Their text stays as it is. */
export const renewOpened =
  (isMeant: (letter: MailMessage) => boolean): AppThunk<Promise<void>> =>
  async (dispatch, getState) => {
    const asked = Object.values(getState().messages.messagesToView).flat().filter(isMeant);
    if (asked.length === 0) return;
    // A deleted letter, such as a sent draft, yields no data instead of an error, so the others are still updated.
    const answers = await Promise.all(
      asked.map(({ id, Message_ID, Folder_ID, profileId }) =>
        invokeBackend('getUpdatedPreview', {
          previewId: id,
          messageId: Message_ID ?? '',
          folderId: Folder_ID,
          accountId: profileId,
        }),
      ),
    );
    const ids = new Set(asked.map(({ id }) => id));
    const opened = Object.values(getState().messages.messagesToView).flat();
    const folded = new Set(opened.filter(isJudgedByStore).map(({ id }) => id));
    for (const { data } of answers) {
      // In place of a deleted letter, the database may return another one with the same Message-ID.
      if (!data || !ids.has(data.id)) continue;
      const { certificate } = previewToMail([data])[0]!;
      const { id, folderId, accountId, localMessage, ...reports } = data;
      const { recipientsOfDeliveryReport, recipientsOfReadReport } = reports;
      const place = { Folder_ID: folderId, profileId: accountId ?? 0, localMessage: Boolean(localMessage) };
      const signer = folded.has(id) && { certificate };
      const changes = { ...place, recipientsOfDeliveryReport, recipientsOfReadReport, ...signer };
      dispatch(messagesActions.changeMessage({ id, changes }));
    }
  };

/**
 * Returns a filter for opened letters that a sync may have changed: they expect receipts, are not on their server yet, or the
 * backend worker checks their signer again.
 */
const changesLater =
  (changes: readonly ProfileChanges[]) =>
  (letter: MailMessage): boolean =>
    changes.some(({ folderChanges }) =>
      folderChanges.some(({ folderId }) => folderId === letter.Folder_ID),
    ) &&
    (letter.enableDeliveryReport ||
      letter.enableReadReport ||
      letter.localMessage ||
      isJudgedByStore(letter));

const takeResults =
  (results: readonly SyncResult[]): AppThunk =>
  (dispatch, getState) => {
    if (results.some(hasChanged)) {
      dispatch(messagesActions.setNeedToRefreshFolders(true));
      // Flags and conversations may also have changed in the lists of other folders.
      dispatch(messagesActions.markListsStale(undefined));
    }
    dispatch(applySyncChanges(results));
    // If this fails, the next change of the folder tries again.
    dispatch(renewOpened(changesLater(changesOf(results)))).catch(console.error);
    dispatch(followMoved(changesOf(results))).catch(console.error);
    // Reset the error count only of accounts that were reached. Unreachable ones may report changes too, such as a draft that
    // waits for its server.
    const reached = changesOf(results.filter(({ status }) => status)).filter(
      ({ accountId, connErrorsCount }) =>
        !connErrorsCount && selectAccount(getState(), accountId)?.mailAccountConnectionParams.errorCount,
    );
    if (reached.length > 0) dispatch(mailAccountsActions.resetErrorsCount(reached));
  };

/** Handles the results of syncs in the background. */
export const handleSyncResults =
  ({ data, errorMsgs }: CommonPushes['autoSyncMail']): AppThunk =>
  (dispatch) => {
    notifyNewLetters(data);
    dispatch(takeResults(data));
    if (errorMsgs?.length) dispatch(notifyFailure(MAIL_ROUTE, errorMsgs));
  };

/** Fetches the newest letters of one account. Its other folders follow in the background and are reported by `autoSyncMail`. */
export const fetchInbox =
  (accountId: number): AppThunk<Promise<void>> =>
  async (dispatch) => {
    try {
      const { data, errorMsgs } = await invokeBackend('mailInitialSync', { accountId });
      if (data) dispatch(takeResults([data]));
      if (errorMsgs?.length) dispatch(notifyFailure(MAIL_ROUTE, errorMsgs));
    } catch (error) {
      // No notice is needed, because the next periodic sync fetches the same letters.
      console.error(error);
    }
  };

/** Fetches new mail of all accounts now. */
export const fetchMail = (): AppThunk<Promise<void>> => async (dispatch, getState) => {
  if (getState().messages.manualSyncInProgress) return;
  dispatch(messagesActions.setManualSyncInProgress(true));
  try {
    const { data = [], errorMsgs } = await invokeBackend('syncMail');
    dispatch(takeResults(data));
    if (errorMsgs?.length) dispatch(notifyFailure(MAIL_ROUTE, errorMsgs));
  } catch (error) {
    dispatch(notifyFailure(MAIL_ROUTE, error));
  } finally {
    dispatch(messagesActions.setManualSyncInProgress(false));
  }
};
