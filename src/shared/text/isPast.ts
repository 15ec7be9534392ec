import type { DateOrIso } from '../../types/fileInfo';

/** Whether a time has passed, or will have passed in `inMs` milliseconds. */
export const isPast = (moment: DateOrIso, inMs = 0): boolean =>
  new Date(moment).getTime() < Date.now() + inMs;
