/*
 * Gathers the frame's notification slice, its two dialogs, its message handlers and its start-up
 * thunk into one `Area`. The handlers only build an action or thunk from the message;
 * `subscribeMainProcessEvents` passes that to the store once it exists.
 */
import { addNotification, notificationsSlice } from '../../store/notifications/notificationsSlice';
import { quit } from '../../store/user/closeTabs';
import { userActions } from '../../store/user/userSlice';
import type { Area } from './area';
import { ClosingQuestions } from './ClosingQuestions';
import { QuitDialog } from './QuitDialog';
import { startFrame } from './startFrame';

const shell: Area = {
  slices: [notificationsSlice],
  dialogs: [QuitDialog, ClosingQuestions],
  channels: {
    quitQuestion: (isAsked) => userActions.changeShowQuitDialog(isAsked),
    workIsOver: () => userActions.noteWorkIsOver(),
    // Ignores the message data, like `workIsOver`.
    changesQuestion: () => quit(),
  },
  pushes: {
    appNotification: (notice) => addNotification(notice),
    globalErrors: ({ errorMsgs }) => userActions.saveGlobalErrors(errorMsgs),
    passingNotice: (change) => userActions.changePassingNotice(change),
    autoMailingErrors: (errorMsgs) => userActions.saveErrorMailing({ errorMsgs }),
    ruleErrors: (errorMsgs) => userActions.saveErrorRule({ errorMsgs }),
    // The message and the action name their fields differently, so `route` becomes `routeName` and
    // `errors` becomes `errorMsgs`.
    routeErrors: ({ route, errors }) => userActions.saveErrorMsg({ routeName: route, errorMsgs: errors }),
  },
  start: startFrame,
};

export default shell;
