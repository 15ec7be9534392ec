import { addToLetter } from '../../store/mail/drafts/attachFiles';
import { followMailLink } from '../../store/mail/drafts/beginLetter';
import { closeDraft, keepAllDrafts } from '../../store/mail/drafts/closeDraft';
import { recoverDrafts } from '../../store/mail/drafts/reopenDraft';
import { messagesActions } from '../../store/mail/messagesSlice';
import { tabKey } from '../../store/user/routes';
import { selectErrorRoute } from '../../store/user/selectors';
import type { Area } from '../shell/area';
import { lazyPart } from '../shell/lazyParts';

const FAMILIES = ['message', 'messageDraft'];

/**
 * Makes the current field lose the focus, because an address that is being typed is added only then. If a tab is closed with the
 * keyboard, the focus stays in the field.
 */
const leaveField = (): void => {
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
};

/**
 * Whether the user is typing in this tab. When a letter is sent, its tab closes, but the user may already be typing in another
 * one, which must keep the focus.
 */
const isWorkingIn = (fullRoute: string): boolean =>
  document.activeElement?.closest<HTMLElement>('main')?.dataset.route === fullRoute;

const composer: Area = {
  start: recoverDrafts,
  screens: [
    { path: '/message/:index', title: 'Новое сообщение', Component: lazyPart('MessageComposer') },
    { path: '/messageDraft/:index', title: 'Новое сообщение', Component: lazyPart('MessageComposer') },
  ],
  documentTargets: {
    newMessage: {
      held: ({ messages }, route) =>
        messages.attachedFiles[tabKey(route)]?.flatMap(({ path }) => (path ? { path } : [])),
      add: (data, route) => addToLetter(tabKey(route), route, data),
      remove: (files, route) => (dispatch) => {
        for (const { path } of files)
          dispatch(messagesActions.deleteAttachedFiles({ index: tabKey(route), filePath: path }));
      },
    },
  },
  channels: {
    programEnds: () => {
      leaveField();
      return keepAllDrafts();
    },
    mailLink: (link) => (dispatch, getState) => dispatch(followMailLink(selectErrorRoute(getState()), link)),
  },
  onTabClosed({ route, index }) {
    if (!FAMILIES.includes(route)) return undefined;
    const fullRoute = `/${route}/:${index}`;
    if (isWorkingIn(fullRoute)) leaveField();
    return closeDraft(index, fullRoute);
  },
};

export default composer;
