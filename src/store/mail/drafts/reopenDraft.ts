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
import { showInsertedAgain } from './insertedPictures';
import { changeLetterState } from './letterStates';
import { newMessageId } from './openNewLetter';
import { lastVersion } from './saveDraft';
import { noteInPlaceOf, readUnfinished, type Written } from './draftRecovery';

/** Whoever looks at another tab goes on there, and hears where the letter is. */
export const tellOfWaiting =
  (route: string, { draft }: Written, title = 'Письмо не сохранено и не отправлено'): AppThunk =>
  (dispatch, getState) => {
    if (selectCurrentRoute(getState()) === route) return;
    const text = `Оно ждёт в своей вкладке: «${draft.message.Subject || 'Без темы'}»`;
    dispatch(notifyFailure('global', [{ title, text, service: SECTION.mail, timestamp: timestampOf() }]));
  };

/** A letter of which the user thinks that it is done with waits behind the shown tab. */
export const reopenDraft =
  (index: string, route: string, now: Written, title?: string): AppThunk =>
  (dispatch) => {
    const { draft, files, sign } = now;
    // Stored since its tab was closed, it has another row.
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

/** Large files of other letters lie in a folder that no start finds again. */
async function withoutLost(
  now: Written,
): Promise<{ readonly found: Written; readonly lost: readonly string[] }> {
  const isThere = async ({ path }: AttachedFile): Promise<boolean> => {
    if (!path) return true;
    const { data } = await invokeBackend('getPropertiesByFilePath', { file: path });
    return Boolean(data?.length);
  };
  const areThere = await Promise.all(now.files.map((file) => isThere(file).catch(() => false)));
  const lost = now.files.filter((_, place) => !areThere[place]).map(({ name }) => name);
  return { found: { ...now, files: now.files.filter((_, place) => areThere[place]) }, lost };
}

/** The program starts: letters that its last end has cut off wait in tabs of their own. */
export const reopenUnfinished = (): AppThunk<Promise<void>> =>
  withFailureNotice(MAIL_ROUTE, async (dispatch, getState) => {
    for (const unfinished of await invokeBackend('getUnfinishedLetters')) {
      const now = readUnfinished(unfinished);
      if (!now) {
        await invokeBackend('forgetUnfinishedLetter', unfinished.key);
        continue;
      }
      // The key may be that of a draft or of a service, which can come again.
      const index = newMessageId(getState());
      const { found, lost } = await withoutLost(now);
      await showInsertedAgain(index, found.files).catch((error: unknown) => console.error(error));
      // A stored draft that still has its files stays beside it.
      const message = { ...found.draft.message, ...(lost.length > 0 && { id: 0, Message_ID: index }) };
      const written = { ...found, draft: { ...found.draft, message } };
      const route = `/message/:${index}`;
      // Whatever it began with: it is worth keeping.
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
      await noteInPlaceOf(unfinished.key, index, written);
    }
  });
