import type { UnknownAction } from '@reduxjs/toolkit';
import { SECTION } from '../../constants/sections';
import { timestampOf } from '../../shared/text/timestampOf';
import type { ErrorMsg } from '../../types/errors';
import { userActions } from './userSlice';

/** Tells of a success that nothing else on the screen shows, in the tab of `route`. */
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
