import type { UnknownAction } from '@reduxjs/toolkit';
import { SECTION } from '../../constants/sections';
import { timestampOf } from '../../shared/text/timestampOf';
import type { ErrorMsg } from '../../types/errors';
import { userActions } from './userSlice';

/** Shows a notice of success in the tab `route`. Use it only for results that the user would not see otherwise. */
export const notifySuccess = (
  route: string,
  { title, operation }: Required<Pick<ErrorMsg, 'title' | 'operation'>>,
): UnknownAction =>
  userActions.saveErrorMsg({
    routeName: route,
    errorMsgs: [
      { title, text: '', service: SECTION.none, operation, timestamp: timestampOf(), isDone: true },
    ],
  });
