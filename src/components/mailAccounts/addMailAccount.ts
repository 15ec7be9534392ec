import { userActions } from '../../store/user/userSlice';
import { newTabAction } from '../shell/newTabAction';

/** Returns an action that opens the wizard for a new mail account. */
export const addMailAccount = (label: string) =>
  newTabAction({
    label,
    word: '/addMailAccount/:',
    counter: 'addMailAccountIndex',
    countOn: userActions.setAddMailAccountIndex,
  });
