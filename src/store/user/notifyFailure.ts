import type { UnknownAction } from '@reduxjs/toolkit';
import { timestampOf } from '../../shared/text/timestampOf';
import type { NoticePlace } from './errors';
import { userActions } from './userSlice';
import type { Notice } from './userState';

/** Refused requests reject with their error records, or with nothing when there is nothing to tell. */
export function recordsOf(caught: unknown): readonly Notice[] {
  if (caught === undefined || Array.isArray(caught)) return caught ?? [];
  console.error(caught);
  const text = caught instanceof Error ? caught.message : String(caught);
  return [{ title: 'Непредвиденная ошибка', text, timestamp: timestampOf() }];
}

/** What was caught goes into the bell: under the route of the tab where it happened, or for the whole program. */
export function notifyFailure(place: NoticePlace, caught: unknown): UnknownAction {
  const errorMsgs = recordsOf(caught);
  return place === 'global'
    ? userActions.saveGlobalErrors(errorMsgs)
    : userActions.saveErrorMsg({ routeName: place, errorMsgs });
}
