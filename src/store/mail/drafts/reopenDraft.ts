import { SECTION } from '../../../constants/sections';
import { timestampOf } from '../../../shared/text/timestampOf';
import { invokeBackend } from '../../requests/invokeBackend';
import type { AppThunk } from '../../state';
import { selectCurrentRoute } from '../../user/selectors';
import { notifyFailure } from '../../user/notifyFailure';
import { withFailureNotice } from '../../user/withFailureNotice';
import { userActions } from '../../user/userSlice';
import { messagesActions } from '../messagesSlice';
import { type AttachedFile, MAIL_ROUTE } from '../messagesState';
import { restoreInsertedPictures } from './insertedPictures';
import { changeLetterState } from './letterStates';
import { newMessageId } from './openNewLetter';
import { lastVersion } from './saveDraft';
import { replaceRecoveryNote, parseRecoveryNote, type DraftSnapshot } from './draftRecovery';

/** Tells the user that the letter is still open in its tab, unless that tab is shown. */
export const tellOfWaiting =
  (route: string, { draft }: DraftSnapshot, title = 'Письмо не сохранено и не отправлено'): AppThunk =>
  (dispatch, getState) => {
    if (selectCurrentRoute(getState()) === route) return;
    const text = `Оно ждёт в своей вкладке: «${draft.message.Subject || 'Без темы'}»`;
    dispatch(notifyFailure('global', [{ title, text, service: SECTION.mail, timestamp: timestampOf() }]));
  };

/**
 * Reopens a letter that could not be sent or stored, or that was recovered after a crash. Its tab opens behind the current one,
 * with a notice.
 */
export const reopenDraft =
  (index: string, route: string, now: DraftSnapshot, title?: string): AppThunk =>
  (dispatch) => {
    const { draft, files, sign } = now;
    // The letter may have got a new row since its tab was closed.
    const { id, Folder_ID, Message_ID } = dispatch(lastVersion(index, now));
    const message = { ...draft.message, id, Folder_ID, Message_ID };
    dispatch(messagesActions.saveMessageDraft({ index, draft: { ...draft, message } }));
    dispatch(messagesActions.deleteAttachedFiles({ index, fileIndex: 'all' }));
    dispatch(messagesActions.saveAttachedFiles({ index, data: files }));
    dispatch(messagesActions.changeChoosedSign({ index, params: sign }));
    const tab = { route, label: 'Черновик', parentRoute: MAIL_ROUTE };
    dispatch(userActions.createNewTab({ ...tab, isBehind: true }));
    dispatch(userActions.markTab(route));
    dispatch(tellOfWaiting(route, now, title));
  };

/**
 * Leaves out files that no longer exist: large attachments from other letters are in a temporary folder, which is lost with a
 * restart.
 */
async function withoutLost(
  now: DraftSnapshot,
): Promise<{ readonly found: DraftSnapshot; readonly lost: readonly string[] }> {
  const isThere = async ({ path }: AttachedFile): Promise<boolean> => {
    if (!path) return true;
    const { data } = await invokeBackend('getPropertiesByFilePath', { file: path });
    return Boolean(data?.length);
  };
  const areThere = await Promise.all(now.files.map((file) => isThere(file).catch(() => false)));
  const lost = now.files.filter((_, place) => !areThere[place]).map(({ name }) => name);
  return { found: { ...now, files: now.files.filter((_, place) => areThere[place]) }, lost };
}

/** Called when the program starts: opens the letters that were being written when it crashed, each in its own tab. */
export const recoverDrafts = (): AppThunk<Promise<void>> =>
  withFailureNotice(MAIL_ROUTE, async (dispatch, getState) => {
    for (const unfinished of await invokeBackend('getUnfinishedLetters')) {
      const now = parseRecoveryNote(unfinished);
      if (!now) {
        await invokeBackend('forgetUnfinishedLetter', unfinished.key);
        continue;
      }
      // Use a new key, because a stored draft or a command of a web service may be opened under the old one.
      const index = newMessageId(getState());
      const { found, lost } = await withoutLost(now);
      await restoreInsertedPictures(index, found.files).catch((error: unknown) => console.error(error));
      // If files are missing, save the letter as a new draft: the old one may still have them.
      const message = { ...found.draft.message, ...(lost.length > 0 && { id: 0, Message_ID: index }) };
      const written = { ...found, draft: { ...found.draft, message } };
      const route = `/message/:${index}`;
      // With an empty fingerprint, the letter counts as changed and is saved.
      changeLetterState(index, { kept: { print: '' } });
      dispatch(reopenDraft(index, route, written, 'Незаконченное письмо восстановлено'));
      const title = `Не восстановлены вложения: ${lost.join(', ')}`;
      const notice = {
        title,
        text: 'Прикрепите их ещё раз',
        service: SECTION.mail,
        timestamp: timestampOf(),
      };
      if (lost.length > 0) dispatch(notifyFailure(route, [notice]));
      await replaceRecoveryNote(unfinished.key, index, written);
    }
  });
