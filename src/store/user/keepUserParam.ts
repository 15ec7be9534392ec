import { saveUserParam } from '../requests/userParams';
import type { AppThunk } from '../state';
import type { NoticePlace } from './errors';
import { withFailureNotice } from './withFailureNotice';

/** An edge that is being moved changes many times a second. */
const REST_MS = 200;
const waiting: Record<string, ReturnType<typeof setTimeout>> = {};

/** Stores a value as JSON once it has come to rest. */
export const keepUserParam =
  (place: NoticePlace, name: string, value: unknown): AppThunk =>
  (dispatch) => {
    clearTimeout(waiting[name]);
    waiting[name] = setTimeout(() => {
      void dispatch(withFailureNotice(place, () => saveUserParam(name, JSON.stringify(value))));
    }, REST_MS);
  };
