import type { UnknownAction } from '@reduxjs/toolkit';
import { selectCurrentRoute } from '../../store/user/selectors';
import { userActions } from '../../store/user/userSlice';
import type { QuickAction } from './area';

interface EditorKind {
  /** Of the button and of the tab. */
  readonly label: string;
  /** The route up to the editor's number. */
  readonly word: string;
  readonly counter: 'addMailAccountIndex';
  readonly countOn: () => UnknownAction;
}

/** Opens one more editor of a kind: each has a tab with a number of its own. */
export const openEditor = ({ label, word, counter, countOn }: EditorKind): QuickAction => ({
  label,
  route: `${word}0`,
  run: (dispatch, getState) => {
    const route = `${word}${getState().user[counter]}`;
    dispatch(userActions.createNewTab({ route, label, parentRoute: selectCurrentRoute(getState()) }));
    dispatch(countOn());
  },
});
