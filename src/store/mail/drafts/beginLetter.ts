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
 * Letters that begin outside the mail screen. While there is no account to send them from, the tab of `route` says so under
 * the name of its section.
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

/** Begins the letter that a "mailto:" link describes. Without an account the system's program for mail does. */
export const followMailLink =
  (route: string, link: string): AppThunk =>
  (dispatch, getState) => {
    if (selectChosenAccount(getState())) dispatch(openNewLetter(readMailto(link), route));
    else openExternalLink(link);
  };

export const sendFiles = (route: string, files: readonly AttachedFile[], service?: Section): AppThunk =>
  beginLetter(
    route,
    {
      // What was a picture in the text of another letter is a file here.
      files: files.map((file) => ({ ...file, contentId: undefined })),
      ...protectionOf(files),
    },
    service,
  );

/** A file that was written for the letter. */
export const sendFile = (route: string, path: string, service?: Section): AppThunk<Promise<void>> =>
  withFailureNotice(route, async (dispatch, getState) => {
    const askedIn = selectCurrentRoute(getState());
    const { data = [], errorMsgs } = await invokeBackend('getPropertiesByFilePath', { file: path });
    dispatch(notifyFailure(route, errorMsgs));
    if (data.length > 0) dispatch(beginLetter(route, { files: data, askedIn }, service));
  });
