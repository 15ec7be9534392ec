/*
 * Opens and closes the details of a letter's signature. The user state holds the letter and the
 * route where the details were opened; a set route means that they are open.
 */
import type { MailMessage } from '../../../types/mailMessage';
import { closeCertificateInfo } from '../../certificates/certificateInfo';
import type { AppThunk, RootState } from '../../state';
import { selectCurrentRoute } from '../../user/selectors';
import { userActions } from '../../user/userSlice';
import { MAIL_ROUTE } from '../messagesState';

/** Whether a letter, or the check of its signature, is shown beside the list. */
export const selectIsLetterBesideList = ({ user }: Pick<RootState, 'user'>): boolean =>
  user.showRightPanel || user.signDetailsRoute === MAIL_ROUTE;

export const openSignDetails =
  (letter: MailMessage): AppThunk =>
  (dispatch, getState) => {
    dispatch(userActions.setMessageToShow(letter));
    // The route decides where the details count as shown: only the mail route places them beside
    // the list.
    dispatch(userActions.setSignDetailsRoute(selectCurrentRoute(getState())));
  };

export const closeSignDetails =
  (route: string): AppThunk =>
  (dispatch, getState) => {
    // With no details open, the stored letter and the certificate information are left untouched.
    if (!getState().user.signDetailsRoute) return;
    dispatch(userActions.setSignDetailsRoute(undefined));
    dispatch(userActions.setMessageToShow(undefined));
    dispatch(closeCertificateInfo(route));
  };
