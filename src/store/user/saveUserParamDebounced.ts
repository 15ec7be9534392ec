import { saveUserParam } from '../requests/userParams';
import type { AppThunk } from '../state';
import type { NoticePlace } from './errors';
import { withFailureNotice } from './withFailureNotice';

/** While the user drags the edge of a column or panel, its width changes many times a second. It is stored after this pause. */
const DEBOUNCE_MS = 200;
const timers: Record<string, ReturnType<typeof setTimeout>> = {};

/** Stores a setting as JSON when it has stopped changing. */
export const saveUserParamDebounced =
  (place: NoticePlace, name: string, value: unknown): AppThunk =>
  (dispatch) => {
    clearTimeout(timers[name]);
    timers[name] = setTimeout(() => {
      void dispatch(withFailureNotice(place, () => saveUserParam(name, JSON.stringify(value))));
    }, DEBOUNCE_MS);
  };
