import { type Section, SECTION } from '../../../constants/sections';
import { readMailto } from '../../../shared/mail/readMailto';
import { timestampOf } from '../../../shared/text/timestampOf';
import { invokeBackend } from '../../requests/invokeBackend';
import { openExternalLink } from '../../requests/openExternalLink';
import type { AppThunk } from '../../state';
import { selectCurrentRoute } from '../../user/selectors';
import { notifyFailure } from '../../user/notifyFailure';
import { withFailureNotice } from '../../user/withFailureNotice';
import { selectChosenAccount } from '../accounts/mailAccountsSlice';
import type { AttachedFile } from '../messagesState';
import { type NewLetter, openNewLetter, protectionOf } from './openNewLetter';

/**
 * Opens a new letter from outside the mail screen. If there is no mail account, shows an error in the tab of `route`. `service`
 * is the section of the program under which the journal lists that error.
 */
export const beginLetter =
  (route: string, letter: NewLetter, service: Section = SECTION.documents): AppThunk =>
  (dispatch, getState) => {
    if (selectChosenAccount(getState())) {
      dispatch(openNewLetter(letter, route));
      return;
    }
    const title = 'Нет почтового профиля. Добавьте в окне Почта';
    dispatch(notifyFailure(route, [{ title, service, timestamp: timestampOf() }]));
  };

/** Opens the letter that a "mailto:" link describes. Without a mail account, the default mail program of the system opens it. */
export const followMailLink =
  (route: string, link: string): AppThunk =>
  (dispatch, getState) => {
    if (selectChosenAccount(getState())) dispatch(openNewLetter(readMailto(link), route));
    else openExternalLink(link);
  };

export const composeWithFiles = (
  route: string,
  files: readonly AttachedFile[],
  service?: Section,
): AppThunk =>
  beginLetter(
    route,
    {
      // A picture from the text of another letter becomes an ordinary attachment.
      files: files.map((file) => ({ ...file, contentId: undefined })),
      ...protectionOf(files),
    },
    service,
  );

/** Opens a new letter with the file at `path` attached. */
export const composeWithFile = (route: string, path: string, service?: Section): AppThunk<Promise<void>> =>
  withFailureNotice(route, async (dispatch, getState) => {
    const askedIn = selectCurrentRoute(getState());
    const { data = [], errorMsgs } = await invokeBackend('getPropertiesByFilePath', { file: path });
    dispatch(notifyFailure(route, errorMsgs));
    if (data.length > 0) dispatch(beginLetter(route, { files: data, askedIn }, service));
  });
