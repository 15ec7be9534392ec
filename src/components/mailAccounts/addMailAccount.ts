import { userActions } from '../../store/user/userSlice';
import { openEditor } from '../shell/openEditor';

/** Opens the wizard for one more mail account. */
export const addMailAccount = (label: string) =>
  openEditor({
    label,
    word: '/addMailAccount/:',
    counter: 'addMailAccountIndex',
    countOn: userActions.setAddMailAccountIndex,
  });
