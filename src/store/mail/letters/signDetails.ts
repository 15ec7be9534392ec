import type { MailMessage } from '../../../types/mailMessage';
import { closeCertificateInfo } from '../../certificates/certificateInfo';
import type { AppThunk } from '../../state';
import { userActions } from '../../user/userSlice';

/** Shows the check of a letter's signature in full. */
export const openSignDetails =
  (letter: MailMessage): AppThunk =>
  (dispatch) => {
    dispatch(userActions.setMessageToShow(letter));
    dispatch(userActions.setShowSignDetailsPanel(true));
  };

export const closeSignDetails =
  (route: string): AppThunk =>
  (dispatch, getState) => {
    if (!getState().user.showSignDetailsPanel) return;
    dispatch(userActions.setShowSignDetailsPanel(false));
    dispatch(userActions.setMessageToShow(undefined));
    dispatch(closeCertificateInfo(route));
  };
