import type { Moment } from '../../types/fileInfo';

/** Whether a moment has passed, or will have in `inMs` from now. */
export const isPast = (moment: Moment, inMs = 0): boolean => new Date(moment).getTime() < Date.now() + inMs;
