/*
 * Asks the backend to create the special folders and reports those the server refused in a single
 * notice on the given route. A refusal is not a failure of the request, so the caller still gets
 * the whole answer. Errors thrown by the request are left to `withFailureNotice`, under "global"
 * instead of the route.
 */
import { SECTION } from '../../../constants/sections';
import { translateFolderNameToRu } from '../../../shared/mail/mailFolders';
import { timestampOf } from '../../../shared/text/timestampOf';
import type { MailConnectionForm } from '../../../types/mailRequests';
import type { ServerFoldersResult } from '../../../types/mailResults';
import { invokeBackend } from '../../requests/invokeBackend';
import type { AppThunk } from '../../state';
import { notifyFailure } from '../../user/notifyFailure';
import { withFailureNotice } from '../../user/withFailureNotice';

/** The error message for folders that the mail server has not created. */
export function refusedFolders(names: readonly string[]): string {
  const what = names.length > 1 ? 'папки' : 'папку';
  // The separator closes one pair of quotes and opens the next, while the template adds the outer
  // ones: two names give «A», «B».
  const list = names.map(translateFolderNameToRu).join('», «');
  return `Не удалось создать ${what} «${list}» на почтовом сервере. \nПопробуйте создать ${what} локально.`;
}

/** Creates the special folders of a new account on its server. Returns undefined if the request itself fails. */
export const createServerFolders = (
  route: string,
  connection: MailConnectionForm,
): AppThunk<Promise<ServerFoldersResult | undefined>> =>
  withFailureNotice('global', async (dispatch) => {
    const answer = await invokeBackend('createServerSpecialFolders', connection);
    // A folder counts as refused when its `required` is falsy in the answer.
    const refused = Object.values(answer.defaultFolders).filter(({ required }) => !required);
    if (refused.length > 0) {
      const record = {
        title: refusedFolders(refused.map(({ name }) => name)),
        text: 'addServerSpecialFolders: ',
        service: SECTION.mail,
        operation: 'Инициализация специальных почтовых папок',
        timestamp: timestampOf(),
      };
      dispatch(notifyFailure(route, [record]));
    }
    return answer;
  });
