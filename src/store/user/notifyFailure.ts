import type { UnknownAction } from '@reduxjs/toolkit';
import { timestampOf } from '../../shared/text/timestampOf';
import type { NoticePlace } from './errors';
import { userActions } from './userSlice';
import type { Notice } from './userState';

/** Converts a caught error to notices. Requests reject with a list of errors, or with undefined if there is nothing to show. */
export function toNotices(caught: unknown): readonly Notice[] {
  if (caught === undefined || Array.isArray(caught)) return caught ?? [];
  console.error(caught);
  const text = caught instanceof Error ? caught.message : String(caught);
  return [{ title: 'Непредвиденная ошибка', text, timestamp: timestampOf() }];
}

/** Creates the action that shows a caught error as a notice, in a tab or for the whole program. */
export function notifyFailure(place: NoticePlace, caught: unknown): UnknownAction {
  const errorMsgs = toNotices(caught);
  return place === 'global'
    ? userActions.saveGlobalErrors(errorMsgs)
    : userActions.saveErrorMsg({ routeName: place, errorMsgs });
}
