import { SECTION } from '../../../constants/sections';
import { timestampOf } from '../../../shared/text/timestampOf';
import { requestMain } from '../../requests/requestMain';
import type { AppThunk } from '../../state';
import { withFailureNotice } from '../../user/withFailureNotice';
import { requestsActions } from './requestsSlice';

export const loadUserTemplates = (): AppThunk<Promise<void>> =>
  withFailureNotice('/settings', async (dispatch) => {
    dispatch(requestsActions.addUserTemplate(await requestMain('getUserCertificateTemplate')));
  });

/** Adds the templates of a file that the user chooses. Errors are shown in the tab `route`. */
export const addUserTemplates = (route: string): AppThunk<Promise<void>> =>
  withFailureNotice(route, async (dispatch) => {
    const added = await requestMain('openDialogForTemplateFile');
    if (added?.length === 0) {
      const about = {
        service: SECTION.certificates,
        operation: 'Добавление шаблона',
        timestamp: timestampOf(),
      };
      throw [{ title: 'В файле нет шаблонов', ...about }];
    }
    if (added) dispatch(requestsActions.addUserTemplate(added));
  });

/** Open requests that use the template keep it. */
export const removeUserTemplate = (route: string, uid: string): AppThunk<Promise<void>> =>
  withFailureNotice(route, async (dispatch) => {
    await requestMain('removeUserCertificateTemplate', uid);
    dispatch(requestsActions.removeUserTemplate(uid));
  });
