import { userActions } from '../../store/user/userSlice';
import { openEditor } from '../shell/openEditor';

/** Returns an action that opens the wizard for a new mail account. */
export const addMailAccount = (label: string) =>
  openEditor({
    label,
    word: '/addMailAccount/:',
    counter: 'addMailAccountIndex',
    countOn: userActions.setAddMailAccountIndex,
  });
