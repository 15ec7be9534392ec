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
import { tellNewLetters } from './tellNewLetters';

type SyncResult = Partial<MailSyncResult> & Pick<MailOperationResult, 'profileChanges'>;

/** A result without counters stands for a change, too: a sent letter was filed. */
const hasChanged = (result: SyncResult): boolean =>
  result.messagesRecieved !== 0 ||
  result.messagesChanged !== 0 ||
  result.messagesRemoved !== 0 ||
  Boolean(result.needToRefreshFolders);

const changesOf = (results: readonly (SyncResult | undefined)[]): readonly ProfileChanges[] =>
  results.flatMap((result) => result?.profileChanges ?? []);

/** Whatever was changed on servers or in the store: the folders concerned are read again. */
export const applySyncChanges =
  (results: readonly (SyncResult | undefined)[]): AppThunk =>
  (dispatch) => {
    const changes = changesOf(results);
    if (changes.length === 0) return;
    dispatch(messagesActions.setMessageListChanges(changes));
    const failed = changes.filter(({ connErrorsCount }) => connErrorsCount);
    if (failed.length > 0) dispatch(mailAccountsActions.setNewErrorsCount(failed));
  };

/** Whoever has signed a folded letter is judged anew by the store alone. One that is read has a check of its own. */
const isJudgedByStore = ({ isSigned, isOutdated, reVerifyed, isBeingChecked }: MailMessage): boolean =>
  isSigned && Boolean(isOutdated) && !reVerifyed && !isBeingChecked;

/** Opened letters stay as they are, but what others report of them is shown at once, and where these are now. */
export const renewOpened =
  (isMeant: (letter: MailMessage) => boolean): AppThunk<Promise<void>> =>
  async (dispatch, getState) => {
    const asked = Object.values(getState().messages.messagesToView).flat().filter(isMeant);
    if (asked.length === 0) return;
    // One that has gone, as a draft that was sent, is no failure, and keeps no other from being renewed.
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
      // In the place of one that has gone, the store gives another with its Message-ID.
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

/** That a letter was sent is known before its server has it, and reports come later still. So are signers who were revoked. */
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
      // Marks and conversations change in lists of several folders, too.
      dispatch(messagesActions.markListsStale(undefined));
    }
    dispatch(applySyncChanges(results));
    // The next change of the folder asks again.
    dispatch(renewOpened(changesLater(changesOf(results)))).catch(console.error);
    dispatch(followMoved(changesOf(results))).catch(console.error);
    // Of an account that cannot be reached there may be news all the same: a draft that waits here for its server.
    const reached = changesOf(results.filter(({ status }) => status)).filter(
      ({ accountId, connErrorsCount }) =>
        !connErrorsCount && selectAccount(getState(), accountId)?.mailAccountConnectionParams.errorCount,
    );
    if (reached.length > 0) dispatch(mailAccountsActions.resetErrorsCount(reached));
  };

/** What synchronisations in the background have brought. */
export const hearSync =
  ({ data, errorMsgs }: CommonPushes['autoSyncMail']): AppThunk =>
  (dispatch) => {
    tellNewLetters(data);
    dispatch(takeResults(data));
    if (errorMsgs?.length) dispatch(notifyFailure(MAIL_ROUTE, errorMsgs));
  };

/** The newest letters of one account, now. Its other folders follow, and are told by `autoSyncMail`. */
export const fetchInbox =
  (accountId: number): AppThunk<Promise<void>> =>
  async (dispatch) => {
    try {
      const { data, errorMsgs } = await invokeBackend('mailInitialSync', { accountId });
      if (data) dispatch(takeResults([data]));
      if (errorMsgs?.length) dispatch(notifyFailure(MAIL_ROUTE, errorMsgs));
    } catch (error) {
      // The next periodic run fetches the same.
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
