import type { UnknownAction } from '@reduxjs/toolkit';
import { selectCurrentRoute } from '../../store/user/selectors';
import { userActions } from '../../store/user/userSlice';
import type { QuickAction } from './area';

interface EditorKind {
  /** Label of both the button and the tab. */
  readonly label: string;
  /** Route without the number: "/addMailAccount/:". */
  readonly word: string;
  readonly counter: 'addMailAccountIndex';
  readonly countOn: () => UnknownAction;
}

/**
 * Returns an action that opens a new editor, such as the wizard for a mail account, in a tab of its own. `counter` numbers these
 * tabs.
 */
export const newTabAction = ({ label, word, counter, countOn }: EditorKind): QuickAction => ({
  label,
  route: `${word}0`,
  run: (dispatch, getState) => {
    const route = `${word}${getState().user[counter]}`;
    dispatch(userActions.createNewTab({ route, label, parentRoute: selectCurrentRoute(getState()) }));
    dispatch(countOn());
  },
});
